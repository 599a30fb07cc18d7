// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import type { Component } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $globalState } from '@/core'
import KestroCsWidget from './KestroCsWidget'
import { nameWebOrigin } from './session-origin'
import TevoChatWidget from './TevoChatWidget'

const SUPPORT = 'https://support.example/widget.js'
const BRAND = 'https://brand.example/widget.js'

async function start(widget: Component, path: string) {
  const view = { render: () => null }
  const routes = [
    { path: '/login', name: 'LoginPage', component: view },
    { path: '/order', name: 'OrderPage', component: view },
    { path: '/claim', name: 'ClaimPage', component: view },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push(path)
  // Mounted after the navigation, so the widget already finds the route's name during its setup.
  mount(widget, { global: { plugins: [router] } })
  await flushPromises()
  return (to: string) => router.push(to).then(flushPromises)
}
const scripts = (address: string) => [...document.scripts].filter(({ src }) => src === address)

// A widget left mounted would go on watching `$globalState` and react to the changes of the next
// test.
enableAutoUnmount(afterEach)
beforeEach(() => {
  // Scripts are not fetched.
  ;(window as any).happyDOM.settings.handleDisabledFileLoadingAsSuccess = true
  window.corvantaSettings = {
    serverOrigin: 'https://server.example',
    brandSite: '',
    imageStorage: '',
    chat: {
      supportScript: SUPPORT,
      supportKey: 'corvanta',
      channelScript: BRAND,
      channelKeys: { kim: 'k1', lee: 'k2' },
    },
  }
})
// The document and `$globalState` outlive a test. A support script left in the body, for instance,
// would count as already present, and the next widget would not add its own.
afterEach(() => {
  document.body.innerHTML = ''
  Object.assign($globalState, { id: '', company_bnum: '' })
  delete window.KestroCS
})

test('the customer-service chat starts once the company is known, and shows only on the order page', async () => {
  const go = await start(KestroCsWidget, '/order')
  const [script] = scripts(SUPPORT)
  const init = vi.fn()
  window.KestroCS = { init }
  script.dispatchEvent(new Event('load'))
  // The script has loaded on the right page, but the company is still unknown, so `tryInit`
  // returns early. Setting the number triggers the watcher, which tries again.
  expect(init).not.toHaveBeenCalled()
  $globalState.company_bnum = '1234567890'
  await flushPromises()
  expect(init).toHaveBeenCalledOnce()
  expect(init.mock.calls[0][0]).toMatchObject({ channel: 'corvanta', variant: 'badge' })
  // `org` is handed over as a function, so the chat can read the current company at any time.
  expect(init.mock.calls[0][0].org()).toBe('1234567890')

  const place = (right: string, bottom: string, display = '') => {
    const element = document.createElement('div')
    Object.assign(element.style, { position: 'fixed', right, bottom, display })
    document.body.append(element)
    return element.style
  }
  // The first two stand at places listed in `PLACES`, the third does not and must stay untouched.
  // The first has a display style of its own, to show that `flex` is restored and not merely
  // cleared.
  const styles = [place('16px', '16px', 'flex'), place('20px', '140px'), place('80px', '16px')]
  await go('/claim')
  expect(styles.map(({ display }) => display)).toEqual(['none', 'none', ''])
  await go('/order')
  expect(styles.map(({ display }) => display)).toEqual(['flex', '', ''])
  // Returning to the order page runs `tryInit` again, but the `initialized` flag stops a second
  // start.
  expect(init).toHaveBeenCalledOnce()
})

test('the brand chat follows the account', async () => {
  $globalState.id = ' KIM '
  const go = await start(TevoChatWidget, '/order')
  const keys = () => scripts(BRAND).map(({ dataset }) => dataset.key)
  // The id is trimmed and put in lower case before the lookup, so ` KIM ` finds the key of `kim`.
  expect(keys()).toEqual(['k1'])
  expect(scripts(BRAND)[0].dataset).toMatchObject({
    api: 'https://brand.example/chat',
    position: 'bl',
    x: '20',
  })
  // The script does not run here, so the test adds the root element that it would create.
  document.body.insertAdjacentHTML('beforeend', '<div id="tevo-chat-widget-root"></div>')
  const root = document.getElementById('tevo-chat-widget-root')!

  await go('/login')
  $globalState.id = ''
  await flushPromises()
  // Without an id there is no key, yet the script stays: on the login page `update` only hides the
  // root and does not compare keys.
  expect([root.style.display, keys()]).toEqual(['none', ['k1']])
  $globalState.id = 'kim'
  await go('/order')
  expect([root.style.display, keys()]).toEqual(['', ['k1']])
  $globalState.id = 'lee'
  await flushPromises()
  // A different key makes `reset` remove the old root and script before `k2` is injected. For
  // `park`, who has no key, only the removal happens.
  expect([root.isConnected, keys()]).toEqual([false, ['k2']])
  $globalState.id = 'park'
  await flushPromises()
  expect(keys()).toEqual([])
})

test('an installation without chats loads nothing', async () => {
  window.corvantaSettings!.chat = { supportScript: '', channelScript: '' }
  $globalState.id = 'kim'
  await start(KestroCsWidget, '/order')
  await start(TevoChatWidget, '/order')
  // Counts the scripts of the whole document, which is why the body has to be emptied after each
  // test.
  expect(document.scripts).toHaveLength(0)
})

test('a chat session names the central server as its page; other requests pass unchanged', async () => {
  const sent = vi.fn(async () => new Response())
  // Must come before `nameWebOrigin`, which binds the `fetch` that it finds at that moment and
  // wraps it only once.
  vi.stubGlobal('fetch', sent)
  nameWebOrigin('https://brand.example/chat', 'https://server.example')
  const session = 'https://brand.example/chat/v1/widget/session'
  // Each case gives the address, the body sent and the body expected. The second has no `origin`
  // to replace; the third has one, but goes to another host.
  const cases = [
    [session, '{"origin":"null","a":1}', '{"origin":"https://server.example","a":1}'],
    [session, '{"a":1}', '{"a":1}'],
    ['https://other.example/v1/widget/session', '{"origin":"null"}', '{"origin":"null"}'],
  ]
  for (const [url, body] of cases) await window.fetch(url, { method: 'POST', body })
  expect(sent.mock.calls.map(([, init]: any) => init.body)).toEqual(cases.map(([, , body]) => body))
  vi.unstubAllGlobals()
})
