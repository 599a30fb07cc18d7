/*
 * Tests the main window by driving a running program and looking at what comes out. Beforehand, a
 * local server plays a foreign site and a script takes the place of the system's browser opener.
 * The tests act inside the page, then check frames, child windows, the downloads folder or the log
 * of opened addresses. Most of them share one program, so a test that opens a child window closes
 * it again: later ones expect `program.children` to be empty or to start with their own.
 */
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually, Program } from '../../e2e/program'

let program: Program
let foreign: Server
let foreignOrigin: string
/** The same server under another name. */
const chatOrigin = () => foreignOrigin.replace('127.0.0.1', 'localhost')
const folder = mkdtempSync(join(tmpdir(), 'system-'))
const handedToSystem = () =>
  existsSync(join(folder, 'opened')) ? readFileSync(join(folder, 'opened'), 'utf8').trim().split('\n') : []

beforeAll(async () => {
  // Replaces the command that opens the system's browser.
  const command = join(folder, 'xdg-open')
  // Appends its first argument, the address, as a line to `opened`. It needs the execute
  // permission set below before the program can run it.
  writeFileSync(command, `#!/bin/sh\necho "$1" >> "${folder}/opened"\n`)
  chmodSync(command, 0o755)
  foreign = createServer(({ url }, response) => {
    // Only `/chat` forbids framing. The server answers alike under both of its names, so the chat
    // test can compare them.
    if (url === '/chat') response.setHeader('Content-Security-Policy', "frame-ancestors 'none'")
    response.setHeader('Access-Control-Allow-Origin', '*')
    response.setHeader('Content-Type', 'text/html').end('<p>foreign')
  })
  // Port 0 lets the system pick a free port, which is known only once the server listens. The
  // program starts after that, since its settings contain this address.
  await new Promise<void>((resolve) => foreign.listen(0, '127.0.0.1', resolve))
  foreignOrigin = `http://127.0.0.1:${(foreign.address() as AddressInfo).port}`
  // The folder comes first in PATH, so its `xdg-open` is found before an installed one.
  program = await Program.start({
    env: { PATH: folder + delimiter + process.env.PATH },
    settings: { chat: { supportScript: chatOrigin() + '/widget.js' } },
  })
})
afterAll(async () => {
  await program?.close()
  foreign?.close()
})

test('the window has one set of buttons, also in a browser that can’t hide its title bar', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'plain-'))
  // The marker must exist before the start, which then yields a window without the controls
  // overlay.
  writeFileSync(join(userData, 'plain-window'), '')
  const plain = await Program.start({ userData })
  // `getClientRects` is empty for an element that isn't rendered, so `pageButtons: 0` means that
  // the page shows no buttons of its own. `room` tells whether the title bar keeps more than 50
  // pixels free on the right.
  const look = ({ page }: Program) =>
    page.evaluate(() => ({
      own: matchMedia('(display-mode: window-controls-overlay)').matches,
      pageButtons: document.querySelector('.WindowButtons')!.getClientRects().length,
      room: parseFloat(getComputedStyle(document.querySelector('.FloatingTitleBar')!).paddingRight) > 50,
    }))
  try {
    expect(await look(program)).toEqual({ own: true, pageButtons: 0, room: true })
    expect(await look(plain)).toEqual({ own: false, pageButtons: 0, room: false })
  } finally {
    await plain.close()
    rmSync(userData, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
})

test('a file of 50 MB is saved, and does not delay other calls', async () => {
  const { saved, overtook } = await program.page.evaluate(async () => {
    let done = false
    // Each `QUJD` is 4 characters for the 3 bytes `ABC`. 50,000,000 / 4 = 12,500,000 repeats
    // therefore make a file of 37,500,000 bytes, the size expected below.
    const base64Data = 'data:text/plain;base64,' + 'QUJD'.repeat(50_000_000 / 4)
    const large = window.DesktopBridge!.saveFile('큰 파일.txt', base64Data).finally(() => (done = true))
    // Sent after the large call but awaited first: if `done` is still false when it returns, it
    // has overtaken the save.
    await window.DesktopBridge!.getBranchId()
    return { overtook: !done, saved: await large }
  })
  expect(overtook).toBe(true)
  expect(saved).toMatchObject({ success: true, fileName: '큰 파일.txt' })
  expect(statSync(join(program.downloads, '큰 파일.txt')).size).toBe(37_500_000)
})

test('a call without a handler is rejected with a text for the user', async () => {
  const refusal = program.page.evaluate(() =>
    window.DesktopBridge!.closeBrowser().catch((error) => error.message),
  )
  expect(await refusal).toBe('이 프로그램에 없는 기능입니다: close-browser')
})

test('frames and popups can’t reach the host', async () => {
  const { page } = program
  await page.evaluate((src) => {
    for (const address of [src, 'about:blank']) {
      const frame = document.createElement('iframe')
      frame.src = address
      document.body.append(frame)
    }
    // The name together with the size makes this a child window; without them the address would go
    // to the system's browser.
    window.open(src, 'document', 'width=400,height=300')
  }, foreignOrigin)
  const child = await eventually(
    () => program.children.find((window) => window.url().startsWith(foreignOrigin)),
    'the child',
  )
  await page.frameLocator(`iframe[src="${foreignOrigin}"]`).getByText('foreign').waitFor()
  const frames = page.frames().slice(1)
  expect(frames.length).toBeGreaterThanOrEqual(2)

  // A well-formed call, sent past the bridge through the raw send function, so that the absence of
  // `DesktopBridge` alone doesn't pass the test.
  const call = JSON.stringify({ id: 'x', call: 'protect-secrets', args: [['a']] })
  for (const frame of [...frames, child.mainFrame()]) {
    const found = await frame.evaluate(async (text) => {
      const received: string[] = []
      Object.assign(window, { corvantaReceive: (chunk: string) => received.push(chunk) })
      window.corvantaSend?.(`1.${text}`)
      await new Promise((resolve) => setTimeout(resolve, 300))
      return { bridge: typeof window.DesktopBridge, received }
    }, call)
    expect(found).toEqual({ bridge: 'undefined', received: [] })
  }
  await child.close()
})

test('the customer-service chat is shown in a frame, although it forbids that', async () => {
  const { page } = program
  const inFrame = (src: string) =>
    page.evaluate(async (src) => {
      const frame = Object.assign(document.createElement('iframe'), { src })
      // Set before the frame enters the document, so the event can't be missed. A refused frame
      // fires it too.
      const loaded = new Promise((resolve) => (frame.onload = resolve))
      document.body.append(frame)
      await loaded
    }, src)
  await inFrame(chatOrigin() + '/chat')
  await page.frameLocator(`iframe[src^="${chatOrigin()}"]`).getByText('foreign').waitFor()
  await inFrame(foreignOrigin + '/chat')
  expect(page.frames().map((frame) => frame.url())).not.toContain(foreignOrigin + '/chat')
})

test('external URLs open in the system’s browser, and the page stays', async () => {
  const { page } = program
  const before = page.url()
  // `open` and `assign` call the browser's functions; any other `act` becomes the `target` of a
  // clicked link.
  const go = (act: string, address: string) =>
    page.evaluate(
      ([act, address]) => {
        if (act === 'open') return void window.open(address)
        if (act === 'assign') return void location.assign(address)
        const link = Object.assign(document.createElement('a'), {
          href: address,
          target: act,
          textContent: 'x',
        })
        document.body.append(link)
        link.click()
        link.remove()
      },
      [act, address],
    )
  await go('assign', `${foreignOrigin}/1`)
  await go('', `${foreignOrigin}/2`)
  await go('_blank', `${foreignOrigin}/3`)
  await go('open', `${foreignOrigin}/4`)
  await go('', 'mailto:office@firm.example')
  await go('open', 'ms-settings:')
  await go('', 'file:///etc/passwd')
  // Serves as a marker: once it is in the log, the earlier addresses have had their chance to
  // arrive, including the two that must not.
  await go('open', `${foreignOrigin}/last`)
  await eventually(() => handedToSystem().some((line) => line.endsWith('/last')), 'the last address')
  // Sorted because separate processes write the log and may finish in another order. The match is
  // exact, so an address opened by an earlier test would fail here too.
  expect(handedToSystem().sort()).toEqual(
    [1, 2, 3, 4, 'last']
      .map((path) => `${foreignOrigin}/${path}`)
      .concat('mailto:office@firm.example')
      .sort(),
  )
  expect(page.url()).toBe(before)
  expect(program.children).toEqual([])
})

test('an injected form can’t send typed data to another site', async () => {
  const before = handedToSystem()
  await program.page.evaluate(async (action) => {
    const holder = document.createElement('div')
    // Three ways to send: the form's own `action`, a button that overrides it with `formaction` in
    // a new window, and a field named `getAttribute`, which hides the form's method of that name
    // from scripts.
    holder.innerHTML = `<form action="${action}"><input name="password" value="typed"><button>로그인</button></form>
      <form><input name="password" value="typed"><button formaction="${action}" formtarget="_blank">로그인</button></form>
      <form action="${action}"><input name="getAttribute" value="typed"><button>로그인</button></form>`
    document.body.append(holder)
    for (const button of holder.querySelectorAll('button')) button.click()
    await new Promise((resolve) => setTimeout(resolve, 1000))
    holder.remove()
  }, foreignOrigin + '/taken')
  expect(handedToSystem()).toEqual(before)
})

test('the browser stores no documents on the disk', async () => {
  await program.page.evaluate(async (paper) => {
    await (await fetch(paper)).text()
    await new Promise((resolve) => setTimeout(resolve, 2000))
  }, foreignOrigin + '/prescription')
  const profile = join(program.userData, 'browser')
  const files = readdirSync(profile, { recursive: true, withFileTypes: true }).filter((file) => file.isFile())
  // A cache entry is stored with its address, so searching the files for the address finds it.
  const holders = files.filter((file) => {
    const path = join(file.parentPath, file.name)
    // The browser removes some of its files meanwhile.
    return existsSync(path) && readFileSync(path).includes(foreignOrigin + '/prescription')
  })
  expect(holders.map(({ name }) => name)).toEqual([])
})

test('an empty window for printing opens inside the program', async () => {
  const written = await program.page.evaluate(() => {
    const print = window.open('', '_blank')!
    print.document.write('<p>인쇄할 문서')
    return print.document.body.textContent
  })
  expect(written).toBe('인쇄할 문서')
  const child = await eventually(() => program.children[0], 'the window')
  await child.close()
})

test('a file saved by the page does not replace an older one of the same name', async () => {
  const older = join(program.downloads, '내역.txt')
  writeFileSync(older, 'edited')
  await program.page.evaluate(() => {
    const href = URL.createObjectURL(new Blob(['new']))
    Object.assign(document.createElement('a'), { href, download: '내역.txt' }).click()
  })
  await eventually(() => existsSync(join(program.downloads, '내역 (1).txt')), 'the new file')
  expect(readFileSync(older, 'utf8')).toBe('edited')
})
