/*
 * Tests what happens around quitting: the order and repetition of the clean-up, which processes
 * count as left over, and which process listens on a port. The clean-up test uses the real module,
 * whose steps stay registered between calls; the other two pass in made-up process and port
 * tables.
 */
import { expect, test, vi } from 'vitest'
import type { RunningProcess } from '../platform'
import { atQuit, cleanupOnQuit, installAtQuit, resumeAfterCleanup } from './clean-up'
import { findListeners, findStrayProcesses } from './stray-processes'

test('the clean-up runs once, ends steps that take too long and installs the update last', async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  const order: string[] = []
  const resume = vi.fn()
  // This step never settles, so the test can only finish if the limit of 30 ms ends the wait.
  atQuit({ name: 'hangs', run: () => new Promise(() => {}), within: 30, resume })
  atQuit({ name: 'fails', run: () => Promise.reject(new Error('no')), within: 1000 })
  atQuit({ name: 'works', run: () => void order.push('step'), within: 1000 })
  installAtQuit({ isPending: () => true, install: async () => order.push('install') })

  await Promise.all([cleanupOnQuit(), cleanupOnQuit()])
  await cleanupOnQuit()
  expect(order).toEqual(['step', 'install'])

  // Resuming forgets the finished run, so the next clean-up runs the steps and the installation a
  // second time.
  await resumeAfterCleanup()
  expect(resume).toHaveBeenCalledOnce()
  await cleanupOnQuit()
  expect(order).toEqual(['step', 'install', 'step', 'install'])
})

test('only processes left by this program are stray', () => {
  const folder = 'C:\\Users\\kim\\AppData\\Roaming\\Corvanta'
  const process = (id: number, parent: number, name: string, command: string): RunningProcess => ({
    id,
    parent,
    name,
    command,
  })
  // The folder is in capitals here, so the match must ignore case.
  const own = `"chrome.exe" --user-data-dir=${folder.toUpperCase()}\\browser --remote-debugging-pipe`
  const all = [
    process(1, 0, 'System', ''),
    process(10, 99, 'chrome.exe', own),
    process(11, 10, 'chrome.exe', `${own} --type=renderer`),
    process(12, 1, 'chrome.exe', own),
    process(13, 99, 'chrome.exe', '"chrome.exe" --remote-debugging-port=9222 --user-data-dir=C:\\work'),
    process(14, 99, 'chromedriver.exe', `${folder}\\crawlers\\chromedriver.exe --port=1`),
    process(15, 99, 'chromedriver.exe', 'C:\\tests\\chromedriver.exe'),
    process(16, 50, 'chromedriver.exe', `${folder}\\crawlers\\chromedriver.exe`),
  ]
  // 10 and 14 use the folder and their parent 99 is gone. 11 and 12 have a living parent, 13 and
  // 15 belong to other folders, and 16 is a child of 50, the id passed in.
  expect(findStrayProcesses(all, [folder], 50).map(({ id }) => id)).toEqual([10, 14])
})

test('clients of a port are not its listeners', () => {
  const table = `
  Proto  Local Address          Foreign Address        State           PID
  TCP    0.0.0.0:9225           0.0.0.0:0              LISTENING       100
  TCP    [::]:9225              [::]:0                 LISTENING       100
  TCP    127.0.0.1:50000        127.0.0.1:9225         ESTABLISHED     200
  TCP    127.0.0.1:92250        0.0.0.0:0              LISTENING       300
  TCP    127.0.0.1:9225         127.0.0.1:50000        TIME_WAIT       0`
  // Process 100 listens on IPv4 and IPv6 but is listed once. Port 92250 only begins with the same
  // digits.
  expect(findListeners(table, 9225)).toEqual([100])
})
