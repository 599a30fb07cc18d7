/*
 * Starts the real program with a real browser and checks which processes, data and windows remain
 * after closing, crashes, kills and failed starts. Tests collect the child processes while the
 * host still runs, because orphans get another parent and can't be found from the host's id later.
 * Several tests hand the data folder of one program to the next, so the order of starting and
 * closing matters. The process checks rely on `ps` and POSIX signals.
 */
import { execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { eventually, Program, type ProgramOptions } from '../e2e/program'
import { findBrowser } from './platform/find-browser.mjs'

const running: Program[] = []
async function start(options?: ProgramOptions) {
  const program = await Program.start(options)
  running.push(program)
  return program
}
// `splice(0)` empties the list before the first `close`, so a failure there does not carry
// programs over into the next test.
afterEach(async () => {
  // Later programs may use the folder of an earlier one.
  for (const program of running.splice(0).reverse()) await program.close()
})

interface Process {
  id: number
  command: string
}
/** All running child processes, and their children. */
function findDescendants(of: number): Process[] {
  // The empty headings (`pid=`) suppress the title line. The command comes last because it may
  // contain spaces.
  const all = execFileSync('ps', ['-eo', 'pid=,ppid=,stat=,args='], { encoding: 'utf8' })
    .split('\n')
    .flatMap((line) => {
      const [, id, parent, state, command] = /^\s*(\d+)\s+(\d+)\s+(\S+)\s+(.*)$/.exec(line) ?? []
      // A zombie has already ended and only waits for its parent to collect it, so it does not
      // count. Lines that don't match, such as the empty last one, have no `id` and are dropped.
      return id && !state.startsWith('Z') ? [{ id: Number(id), parent: Number(parent), command }] : []
    })
  const below = (id: number): Process[] =>
    all.filter(({ parent }) => parent === id).flatMap((child) => [child, ...below(child.id)])
  return below(of)
}
/**
 * `ps` exits with an error if no process has this id, which makes `execFileSync` throw.
 */
const isAlive = ({ id }: Process) => {
  try {
    return !/^Z/.test(execFileSync('ps', ['-o', 'stat=', '-p', String(id)], { encoding: 'utf8' }).trim())
  } catch {
    return false
  }
}
const waitForEnd = (processes: Process[]) =>
  eventually(() => !processes.some(isAlive), 'the end of all processes', 15_000)

/** Like the window's own close button. */
const pressClose = (program: Program) => program.page.close({ runBeforeUnload: true })
const question = '프로그램을 종료하시겠습니까?'
/**
 * Serves as a sign of life: an answer needs a page with a working bridge.
 */
const getBranch = (program: Program) => program.page.evaluate(() => window.DesktopBridge!.getBranchId())

test('closing asks once, even if requested twice; then all processes end, and stored data stays', async () => {
  const first = await start()
  const { page } = first
  await page.evaluate(() => localStorage.setItem('dismissedNotiIds_test', '1'))
  await pressClose(first)
  await page.getByText(question).waitFor()
  await page.getByRole('button', { name: '취소' }).click()
  await page.getByText(question).waitFor({ state: 'detached' })

  // Taken now, because the tree can no longer be followed once the host has ended.
  const children = findDescendants(first.process.pid!)
  // With an empty list `waitForEnd` would succeed at once and prove nothing.
  expect(children.length).toBeGreaterThan(2)
  // The question must also appear right after a route change and a saved file.
  await page.evaluate(() => {
    history.pushState(null, '', '#/elsewhere')
    const href = URL.createObjectURL(new Blob(['1']))
    Object.assign(document.createElement('a'), { href, download: '1.txt' }).click()
  })
  await pressClose(first)
  // The second request, while the first is still open. Locators are strict, so the wait below
  // fails if two questions appear.
  await page.evaluate(() => window.DesktopBridge!.closeWindow())
  await page.getByText(question).waitFor()
  // After a reload the page shows the question again.
  const loaded = page.waitForEvent('domcontentloaded')
  // The wait for the event is set up before this call, so a quick reload can't be missed.
  await page.evaluate(() => window.DesktopBridge!.reloadPage())
  await loaded
  // The count may still be 0 just after loading; the click below waits for the button.
  expect(await page.getByText(question).count()).toBeLessThanOrEqual(1)
  // The click takes the page away, so Playwright must not wait for anything after it.
  await page.getByRole('button', { name: '종료' }).click({ noWaitAfter: true })
  expect(await first.ended).toBe(0)
  await waitForEnd(children)

  const second = await start({ userData: first.userData })
  expect(await second.page.evaluate(() => localStorage.getItem('dismissedNotiIds_test'))).toBe('1')
})

test('a window that is closed while it opens ends the program', async () => {
  const userData = mkdtempSync(join(folder, 'early-'))
  // A complete first run creates the profile, so the next start finds an existing one.
  await (await Program.start({ userData })).close()
  const port = join(userData, 'browser/DevToolsActivePort')
  // A file left by the first run would name a port that is no longer in use. Without it, the
  // file's appearance means that the new browser is listening.
  rmSync(port, { force: true })
  const second = await Program.launch({ userData })
  running.push(second)
  await eventually(async () => {
    if (!existsSync(port)) return false
    // The first line of the file is the port.
    const devtools = `http://127.0.0.1:${readFileSync(port, 'utf8').split('\n')[0]}/json`
    const list = await fetch(`${devtools}/list`).catch(() => null)
    // No reply gives an empty list and `window` stays undefined, so `eventually` tries again.
    const [window] = list ? await list.json() : []
    return window && fetch(`${devtools}/close/${window.id}`)
  }, 'the window')
  expect(await second.ended).toBe(0)
  expect(existsSync(join(userData, 'plain-window'))).toBe(false)
})

test('a second start sends its link to the first, or tells the user that the program is running', async () => {
  const first = await start()
  // Not awaited yet: the listener has to be in place before the second start sends its link.
  const received = first.page.evaluate(
    () => new Promise((resolve) => window.DesktopBridge!.onKakaoDeepLink(resolve)),
  )
  const { userData } = first
  const maximized = () => first.page.evaluate(() => window.DesktopBridge!.isWindowMaximized())
  const devtools = await first.page.context().newCDPSession(first.page)
  // Asks the browser itself, while `maximized` asks the program; both must agree in the end.
  const state = async () => (await devtools.send('Browser.getWindowForTarget')).bounds.windowState
  // Minimised first, so that coming back can be told from never having gone.
  await first.page.evaluate(() => window.DesktopBridge!.minimizeWindow())
  await eventually(async () => (await state()) === 'minimized', 'the window to go')
  const link = await Program.launch({ userData, args: ['corvanta://oauth/kakao?code=c1'] })
  expect(await link.ended).toBe(0)
  expect(await received).toEqual({ code: 'c1', error: null })
  await eventually(async () => (await state()) === 'maximized', 'the window to come back as it was')
  await eventually(maximized, 'the program to know it')

  // Without a link there is nothing to pass on, so this start shows a message instead.
  const second = await Program.launch({ userData })
  expect(await second.answerBox('확인')).toContain('앱이 이미 실행 중입니다.')
  expect(await second.ended).toBe(0)
  expect(await getBranch(first)).toBe('UNKNOWN')
})

test('a killed host leaves nothing behind, and the next start works', async () => {
  const first = await start()
  const children = findDescendants(first.process.pid!)
  // Imitates a leftover of the first program: the name contains its process id, which belongs to
  // no running program after the kill.
  const profile = mkdtempSync(join(tmpdir(), `corvanta-window-${first.process.pid}-`))
  // SIGKILL can't be caught, so the host has no chance to end its children or tidy up.
  first.process.kill('SIGKILL')
  await waitForEnd(children)
  const second = await start({ userData: first.userData })
  expect(await getBranch(second)).toBe('UNKNOWN')
  await eventually(() => !existsSync(profile), 'the end of what the killed one left')
  // An invalid path must be refused, not left without a response.
  const odd = () =>
    fetch('/%').then(
      ({ status }) => status,
      () => 'refused',
    )
  // A `%` without two hex digits can't be decoded. The request has to fail, which gives `refused`,
  // rather than hang or return a status.
  expect(await second.page.evaluate(odd)).toBe('refused')
})

test('a browser that uses the profile without the program is ended', async () => {
  const first = await start()
  const { userData } = first
  first.process.send('request-quit')
  await first.page.getByRole('button', { name: '종료' }).click({ noWaitAfter: true })
  await first.ended
  // They would hold the client that was open.
  expect(readdirSync(join(userData, 'browser/Default'))).not.toContain('Sessions')
  // The same profile folder as the program's, so the two browsers compete for its lock.
  const profile = `--user-data-dir=${join(userData, 'browser')}`
  const address = '--app=https://corvanta.localhost/'
  const pinned = spawn(findBrowser()!, [profile, address, '--headless', '--no-sandbox'], { stdio: 'ignore' })
  // `SingletonLock` is a symbolic link whose target does not exist as a file. `existsSync` would
  // follow it and return false, so the folder is listed instead.
  await eventually(
    () => readdirSync(join(userData, 'browser')).includes('SingletonLock'),
    'the pinned window',
  )
  const second = await start({ userData })
  expect(await getBranch(second)).toBe('UNKNOWN')
  // The signal shows that the browser was ended by force and did not exit by itself.
  expect(pinned.signalCode).toBe('SIGKILL')
})

test('the window opens again after a page crash and after a killed browser', async () => {
  const program = await start()
  const devtools = await program.page.context().newCDPSession(program.page)
  // The crashed page may never answer this command, so it is not awaited and its failure is
  // ignored.
  void devtools.send('Page.crash').catch(() => {})
  expect(await program.answerBox('확인')).toContain('렌더러 프로세스가 비정상 종료되었습니다.')
  await program.findPage()
  expect(await getBranch(program)).toBe('UNKNOWN')

  // Chromium gives its helper processes a `--type=` argument; the main browser process has none.
  const [browser] = findDescendants(program.process.pid!).filter(
    ({ command }) => /--remote-debugging-pipe/.test(command) && !/--type=/.test(command),
  )
  process.kill(browser.id, 'SIGKILL')
  await program.findPage()
  expect(await getBranch(program)).toBe('UNKNOWN')
  // Null means that the host is still running, so the same program opened the new window.
  expect(program.process.exitCode).toBeNull()
})

test('a frozen page is detected, and does not prevent quitting', async () => {
  const program = await start()
  const freeze = () =>
    program.page.evaluate(() => {
      // The delay lets `evaluate` return before the endless loop blocks the page.
      setTimeout(() => {
        for (;;);
      }, 200)
    })
  await freeze()
  expect(await program.answerBox('화면 다시 열기', 60_000)).toContain('화면이 응답하지 않습니다.')
  await program.findPage()
  expect(await getBranch(program)).toBe('UNKNOWN')

  // Collected again after the reopening, which may have replaced processes.
  const children = findDescendants(program.process.pid!)
  await freeze()
  // Longer than the 200 ms in `freeze`, so the loop is running when the request to quit arrives.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  program.process.send('request-quit')
  // The frozen page can't show the question, so it has to appear in a separate box.
  expect(await program.answerBox('종료')).toContain(question)
  expect(await program.ended).toBe(0)
  await waitForEnd(children)
}, 120_000)

test('a page that fails to load is reported', async () => {
  const env = { NODE_ENV: 'development', CORVANTA_DEV_URL: 'http://localhost:1' }
  const program = await Program.launch({ env })
  running.push(program)
  // Nothing is expected to listen on port 1, and Chromium also blocks it as unsafe, so either
  // error will do. `[^]` matches line breaks as well.
  expect(await program.answerBox('확인')).toMatch(
    /페이지를 로드할 수 없습니다[^]*ERR_CONNECTION_REFUSED|ERR_UNSAFE_PORT/,
  )
})

const folder = mkdtempSync(join(tmpdir(), 'start-'))
/**
 * A file where a folder is needed: nothing can be created below it, even with administrator
 * rights.
 */
const blockingFile = join(folder, 'file')
writeFileSync(blockingFile, '')
/**
 * Returns environment variables for `launch`. The table below calls this while the tests are being
 * collected, so it has to be defined above it.
 */
const settings = (text: string) => {
  const file = join(mkdtempSync(join(folder, 'settings-')), 'settings.json')
  writeFileSync(file, text)
  return { CORVANTA_SETTINGS: file }
}

test.each<[string, Record<string, string>, string]>([
  [
    'a data folder that can’t be created',
    { CORVANTA_USER_DATA: join(blockingFile, 'data') },
    '데이터 폴더를 사용할 수 없습니다',
  ],
  [
    'a missing drive for downloads',
    { CORVANTA_DOWNLOADS: join(blockingFile, 'down') },
    '다운로드 폴더를 사용할 수 없습니다',
  ],
  ['a typo in the settings', settings('{\n  "server" "https://a.example"\n}'), '2번째 줄을 읽을 수 없습니다'],
  ['a server without http', settings('{ "server": "a.example" }'), '"server" 주소는 "https://"'],
])('%s is reported, and the start fails', async (_, env, reason) => {
  const program = await Program.launch({ env })
  running.push(program)
  expect(await program.answerBox('확인')).toContain(reason)
  // A failed start ends with 1, while a second start that finds a running program ends with 0.
  expect(await program.ended).toBe(1)
})

test('a second start leaves the data alone while the first is too busy to answer', async () => {
  const first = await start()
  // A stopped process still holds its socket, and the system accepts connections for it. The
  // second start therefore connects, gets no answer within `RESPONSE_TIMEOUT` and counts the first
  // as running.
  first.process.kill('SIGSTOP')
  try {
    const second = await Program.launch({ userData: first.userData })
    running.push(second)
    expect(await second.answerBox('확인')).toContain('앱이 이미 실행 중입니다.')
    expect(await second.ended).toBe(0)
  } finally {
    // Needed even if the test fails: a stopped program could not respond to the `close` in
    // `afterEach`.
    first.process.kill('SIGCONT')
  }
  expect(await getBranch(first)).toBe('UNKNOWN')
})
