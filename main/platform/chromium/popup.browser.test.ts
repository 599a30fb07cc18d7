/*
 * Checks popups of a headless browser against a small local HTTP server. The setup builds the
 * host, writes a page and waits until the main window has loaded it, because popups are opened
 * from that window. The tests then compare the addresses a popup's `intercept` saw with those that
 * reached the server.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
// @ts-expect-error plain JavaScript
import { build } from '../../../scripts/build.mjs'
import type { MainWindowOptions } from '../index'
import { ChromiumPlatform } from './index'

const folder = mkdtempSync(join(tmpdir(), 'popup-'))
const platform = new ChromiumPlatform()
const asked: string[] = []
/** Redirects at once, like an authorisation server after sign-in. */
const authorisation = createServer((request, response) => {
  asked.push(request.url!)
  if (request.url === '/authorise') response.writeHead(302, { Location: '/back?code=abc' }).end()
  else response.end('stays')
})
let origin = ''

beforeAll(async () => {
  await build(['host'])
  Object.assign(process.env, { CORVANTA_USER_DATA: folder, CORVANTA_HEADLESS: '1', CORVANTA_DEBUG_PORT: '' })
  writeFileSync(join(folder, 'index.html'), '<!doctype html><head></head><p>page')
  // Port 0 lets the system pick a free port, so `origin` is known only after listening has begun.
  await new Promise<void>((resolve) => authorisation.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(authorisation.address() as AddressInfo).port}`
  const nothing = () => {}
  let opened: Promise<unknown> | undefined
  await new Promise<void>((loaded, failed) => {
    const on = { message: nothing, closeRequest: nothing, loaded, loadFailed: failed, crashed: failed }
    const rest = { closed: nothing, lost: nothing, maximizeChanged: nothing, shortcut: nothing }
    const options: MainWindowOptions = {
      page: { folder },
      script: '',
      settings: async () => ({ serverOrigin: '', brandSite: '', imageStorage: '' }) as any,
      responses: { hosts: [], rewrite: (_, headers) => headers },
      on: { ...on, ...rest } as unknown as MainWindowOptions['on'],
    }
    opened = platform.openMainWindow(options)
    // If opening rejects, no window event may follow; this ends the wait with that error instead
    // of a timeout.
    opened.catch(failed)
  })
  await opened
})
afterAll(async () => {
  await platform.close()
  authorisation.close()
  // Runs after the browser has closed, since its user data lies in this folder; the retries cover
  // files that are still locked.
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
})

test('a redirect can be blocked before it is loaded', async () => {
  const seen: string[] = []
  const redirected = new Promise<void>((resolve) => {
    const intercept = (address: string) => {
      seen.push(address.replace(origin, ''))
      if (!address.includes('/back')) return false
      resolve()
      return true
    }
    // Blocking the navigation can make `openPopup` reject, which is expected here.
    platform.openPopup({ width: 400, height: 300, address: `${origin}/authorise`, intercept }).catch(() => {})
  })
  await redirected
  expect(seen).toEqual(['/authorise', '/back?code=abc'])
  // The filter saw `/back?code=abc`, but the server did not: the request was stopped before it was
  // sent. The list is shared, so this must run before the test that requests `/login`.
  expect(asked).toEqual(['/authorise'])
})

test('`closed` resolves when the popup has closed; a popup that can’t load rejects', async () => {
  const popup = await platform.openPopup({ width: 400, height: 300, address: `${origin}/login` })
  await popup.close()
  await popup.closed
  // The browser refuses port 1 itself, so no server is needed. `openPopup` closes the window and
  // throws the browser's error text.
  await expect(platform.openPopup({ width: 1, height: 1, address: 'http://127.0.0.1:1/' })).rejects.toThrow(
    'ERR_UNSAFE_PORT',
  )
})
