// Runs in the main window's page before the page's own scripts. Connects the page with the host (`main-window.ts`) and
// prevents it from navigating to other sites.
import { windowRule } from '../../window/window-rule'
import { createChunkCollector, sendInChunks } from './chunks'

/** Text messages between the page and the host, for `page-script.ts`. */
export interface HostPipe {
  send(text: string): void
  onText(text: string): void
}

declare global {
  interface Window {
    corvantaSend?(chunk: string): void
    corvantaReceive(chunk: string): void
    corvantaPipe?: HostPipe
  }
}

const waiting: string[] = []

/** The page may start before the host has added `corvantaSend`. */
function send(chunk: string) {
  if (window.corvantaSend && !waiting.length) return window.corvantaSend(chunk)
  if (waiting.push(chunk) === 1) sendWaiting()
}
function sendWaiting() {
  if (!window.corvantaSend) return void setTimeout(sendWaiting, 5)
  waiting.splice(0).forEach((chunk) => window.corvantaSend!(chunk))
}

export interface WindowMessage {
  window: 'external' | 'resized' | 'reload' | 'shortcut' | 'inBrowser'
  value: string
}
const notifyHost = (window: WindowMessage['window'], value = '') =>
  void sendInChunks(JSON.stringify({ window, value } satisfies WindowMessage), send)

const collect = createChunkCollector()
const pipe: HostPipe = { send: (text) => void sendInChunks(text, send), onText: () => {} }
Object.defineProperty(window, 'corvantaReceive', {
  value: (chunk: string) => {
    const text = collect(chunk)
    if (text !== undefined) pipe.onText(text)
  },
})
window.corvantaPipe = pipe

// Closing the window needs the host's consent; reloading the page does not.
let reloadedAt = 0
interface Navigation extends Event {
  destination: { url: string; sameDocument: boolean }
  downloadRequest: string | null
}
const { navigation } = window as unknown as { navigation: EventTarget }
navigation.addEventListener('navigate', (given) => {
  const event = given as Navigation
  const target = new URL(event.destination.url)
  const savesFile = event.downloadRequest !== null && /^(blob|data):$/.test(target.protocol)
  // Neither a route change nor saving a file leaves the page.
  if (event.destination.sameDocument || savesFile) return
  if (target.origin === location.origin) reloadedAt = Date.now()
  else if (event.cancelable) {
    event.preventDefault()
    notifyHost('external', target.href)
  }
})
// Forms must not be submitted to other sites: the system's browser would open the URL with the typed data.
// A field named "getAttribute" hides the form's own method.
const { getAttribute } = Element.prototype
addEventListener(
  'submit',
  (event) => {
    const action =
      event.submitter?.getAttribute('formaction') ??
      getAttribute.call(event.target as Element, 'action') ??
      ''
    if (new URL(action, location.href).origin !== location.origin) event.preventDefault()
  },
  true,
)
addEventListener('beforeunload', (event) => {
  if (Date.now() - reloadedAt > 300) event.preventDefault()
})

const openWindow = window.open.bind(window)
const SIZE = 'popup,width=1000,height=800'
window.open = (address, name, features) => {
  const target = address ? new URL(address, location.href).href : ''
  const rule = windowRule(target, name, features)
  if (rule === 'child') return openWindow(target, name, features?.match(/width|height/i) ? features : SIZE)
  if (rule === 'system') notifyHost('external', target)
  return null
}
addEventListener('click', (event) => {
  const link = (event.target as Element | null)?.closest?.('a[href][target]') as HTMLAnchorElement | null
  if (!link || event.defaultPrevented || ['_self', '_top', '_parent', ''].includes(link.target)) return
  if (link.hasAttribute('download')) return
  event.preventDefault()
  window.open(link.href, link.target)
})

// Blocks the browser's shortcuts for tabs, history and the like. The host performs reloads, to tell them from closing.
addEventListener('keydown', (event) => {
  const command = (event.ctrlKey || event.metaKey) && !event.altKey
  const reload = event.key === 'F5' || (command && event.key.toLowerCase() === 'r')
  if (reload || (command && /^[nthjuso]$/i.test(event.key))) event.preventDefault()
  if (command && event.shiftKey && event.code === 'KeyU') notifyHost('shortcut', 'Ctrl+Shift+U')
  if (!reload) return
  reloadedAt = Date.now()
  notifyHost('reload', event.shiftKey || (event.key === 'F5' && command) ? 'fresh' : '')
})
addEventListener('contextmenu', (event) => {
  const field = (event.target as Element).closest?.('input, textarea, [contenteditable]')
  if (!field && !String(getSelection())) event.preventDefault()
})

let resized: ReturnType<typeof setTimeout>
addEventListener('resize', () => {
  clearTimeout(resized)
  resized = setTimeout(notifyHost, 100, 'resized')
})
// The browser's menu can move the page into a window with tabs and an address bar.
matchMedia('(display-mode: browser)').addEventListener('change', ({ matches }) => {
  if (matches) notifyHost('inBrowser')
})
