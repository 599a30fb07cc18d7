// Time until the login page accepts input, compared with an empty browser window and the Node process that opens it, and time for
// a request through the bridge, compared with a direct one.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../main/platform/find-browser.mjs'
import { median, startProgram } from './program.mjs'

/**
 * The loop in measureStarts counts from 0 to 5, so it runs six rounds and keeps five.
 */
const ROUNDS = 5

/** Retries, because a browser may still write files after it has ended. */
const remove = (folder) => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })

/** Milliseconds from starting a command until `ready` returns true in a page of its browser. */
async function timeUntil(ready, command, args, env, profile) {
  const start = performance.now()
  const child = spawn(command, args, { stdio: 'ignore', env: { ...process.env, ...env } })
  const port = join(profile, 'DevToolsActivePort')
  // False until the file exists, then its lines, of which the first is the port. The loop waits
  // for the second line too, so it doesn't connect with a half-written port.
  const written = () => existsSync(port) && readFileSync(port, 'utf8').split('\n')
  while (!written()?.[1]) await pause(5)
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${written()[0]}`)
  for (;;) {
    // Asked again in each pass, because pages may open late. A page that can't be evaluated, for
    // example while it navigates, counts as not ready.
    const pages = browser.contexts()[0].pages()
    const answers = await Promise.all(pages.map((page) => page.evaluate(ready).catch(() => false)))
    if (answers.some(Boolean)) break
    await pause(5)
  }
  // Taken before closing, so that the end of the browser doesn't count.
  const took = performance.now() - start
  await browser.close()
  child.kill('SIGTERM')
  await new Promise((resolve) => child.once('exit', resolve))
  return took
}

async function measureStarts(userData) {
  const node = []
  const empty = []
  const program = []
  // Chromium refuses to start as root with its sandbox. Windows has no getuid, and there the list
  // stays empty.
  const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const headless = process.env.DISPLAY ? {} : { CORVANTA_HEADLESS: '1' }
  const host = join(import.meta.dirname, '../../dist/host/start.js')
  const env = {
    ...headless,
    NODE_ENV: 'production',
    CORVANTA_USER_DATA: userData,
    CORVANTA_DEBUG_PORT: '0',
  }
  // As in a firm: the demo would also start its mock server and sites.
  writeFileSync(join(userData, 'settings.json'), JSON.stringify({ server: 'https://127.0.0.1:9' }))
  for (let round = 0; round <= ROUNDS; round++) {
    const profile = mkdtempSync(join(tmpdir(), 'corvanta-bench-'))
    const window = [
      '--no-first-run',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      '--app=data:text/html,<input>',
    ]
    // The empty browser goes headless under the same condition under which the program is told to,
    // so the comparison stays even.
    if (headless.CORVANTA_HEADLESS) window.push('--headless')
    const begin = performance.now()
    // Returns after the process has ended, so the time covers the whole life of a Node process
    // that does nothing.
    spawnSync(process.execPath, ['-e', '0'])
    const bare = performance.now() - begin
    const plain = await timeUntil(
      () => !!document.querySelector('input'),
      findBrowser(),
      [...sandbox, ...window],
      {},
      profile,
    )
    await remove(profile)
    // The program keeps one profile for all rounds. A port file left from the last round would end
    // the wait in timeUntil at once, with a port that no longer answers.
    rmSync(join(userData, 'browser/DevToolsActivePort'), { force: true })
    const typed = () =>
      document.activeElement?.matches('input') || !!document.querySelector('input[type=password]')
    const started = await timeUntil(typed, process.execPath, [host], env, join(userData, 'browser'))
    // The first round fills caches.
    if (round) (node.push(bare), empty.push(plain), program.push(started))
  }
  // The two medians add up, because the program needs both: 40 ms and 300 ms give 340 ms, and
  // benchStart then allows 1.5 × 340 = 510 ms.
  return { least: median(node) + median(empty), program: median(program) }
}

async function measureBridge(program) {
  const url = `${await program.server}/api/announcements`
  const calls = 200
  const direct = []
  for (let call = 0; call < calls; call++) {
    const start = performance.now()
    await (await fetch(url)).text()
    direct.push(performance.now() - start)
  }
  // The clock runs inside the page, so the way between Playwright and the page isn't part of the
  // times.
  const bridged = await program.page.evaluate(
    async ([url, calls]) => {
      const times = []
      for (let call = 0; call < calls; call++) {
        const start = performance.now()
        await window.DesktopBridge.apiRequest('get', url)
        times.push(performance.now() - start)
      }
      return times
    },
    [url, calls],
  )
  return { direct: median(direct), bridged: median(bridged) }
}

export async function benchStart() {
  const program = await startProgram({ records: 'few' })
  // Closes the program even if measuring fails, and before the starts are timed, so that it
  // doesn't slow them.
  const bridge = await measureBridge(program).finally(() => program.close())
  const userData = mkdtempSync(join(tmpdir(), 'corvanta-bench-'))
  const starts = await measureStarts(userData)
  await remove(userData)
  // 1.26 becomes 12.6, then 13, then 1.3.
  const tenth = (time) => Math.round(time * 10) / 10
  return [
    {
      name: `시작부터 로그인 입력까지 (빈 프로세스와 빈 창 ${Math.round(starts.least)}ms)`,
      took: Math.round(starts.program),
      limit: Math.round(1.5 * starts.least),
    },
    {
      name: `브리지 요청 (직접 ${tenth(bridge.direct)}ms)`,
      took: tenth(bridge.bridged),
      limit: tenth(bridge.direct + 5),
    },
  ]
}
