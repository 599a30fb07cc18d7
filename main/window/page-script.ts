// Runs in the main window's page before the page's own scripts and creates `window.DesktopBridge`.
import type { ConsoleLogEntry } from '@bridge/records'
import { createDesktopBridge, type HostConnection } from '@bridge/desktop-bridge'
import { decode, encode, type Call, type Event, type Notice, type Reply } from '@bridge/wire'
import type { HostPipe } from '../platform/chromium/page-side'

/**
 * Taken and removed before the page's own scripts run, so they can't find the pipe and reach the
 * host only through the bridge.
 */
const pipe = window.corvantaPipe as HostPipe
delete window.corvantaPipe

type Listener = (payload: unknown) => void
const pendingCalls = new Map<string, { resolve(result: unknown): void; reject(error: Error): void }>()
const listeners = new Map<string, Set<Listener>>()
// Responses to calls made before a reload must not match calls of this load.
const loadId = Math.random().toString(36).slice(2, 8)
let calls = 0

const connection: HostConnection = {
  request: (call, args) =>
    new Promise((resolve, reject) => {
      const id = `${loadId}-${++calls}`
      // Stored before sending, so that the reply finds its promise. The entry stays until a reply
      // with this id arrives; there is no timeout. Ids look like `k3x9ab-1`, `k3x9ab-2`.
      pendingCalls.set(id, { resolve, reject })
      pipe.send(encode({ id, call, args } satisfies Call))
    }),
  message: (notice, args) => pipe.send(encode({ notice, args } satisfies Notice)),
  // Listeners form a set, so one that is added twice for an event runs once, and a single call of
  // the returned function removes it.
  subscribe: (event, listener) => {
    const ofEvent = listeners.get(event) ?? new Set()
    listeners.set(event, ofEvent.add(listener))
    return () => void ofEvent.delete(listener)
  },
  unsubscribeAll: (event) => listeners.get(event)?.clear(),
}

pipe.onText = (text) => {
  // A text with `event` goes to a copy of that event's listeners, so they may unsubscribe while it
  // runs. Anything else is a reply, and one with an unknown id is ignored.
  const message: Reply & Event = decode(text)
  if (message.event)
    return [...(listeners.get(message.event) ?? [])].forEach((listener) => listener(message.payload))
  const caller = pendingCalls.get(message.id)
  pendingCalls.delete(message.id)
  // Compared with `undefined`, so that a refusal with an empty text still rejects.
  if (message.refused === undefined) caller?.resolve(message.result)
  else caller?.reject(new Error(message.refused))
}

const bridge = createDesktopBridge(connection)
// Neither writable nor configurable by default, so page scripts can't replace or delete the
// bridge.
Object.defineProperty(window, 'DesktopBridge', { value: Object.freeze(bridge), enumerable: true })

function writeHostLine({ timestamp, level, message, data }: ConsoleLogEntry) {
  const write = level === 'error' ? console.error : level === 'warn' ? console.warn : console.log
  write(`[${timestamp}] [Background] ${message}`, data || '')
}

/** Most screens use the postal address search, so its script is loaded at startup. */
function loadPostcodeSearch() {
  const source = window.corvantaSettings?.postcodeScript
  if (!source || [...document.scripts].some((script) => script.src === source)) return
  const script = document.createElement('script')
  script.src = source
  script.async = true
  script.onerror = (error) => {
    console.error(`외부 스크립트 로드 실패: ${source}`, error)
    console.error('다음 우편번호 스크립트 로드 실패:', error)
    // Without this, the check of `document.scripts` above would take the failed script for a
    // loaded one.
    script.remove()
  }
  document.head.append(script)
}

// This code runs before the document is parsed, when `document.head` and the page's own script
// tags may not exist yet.
addEventListener('DOMContentLoaded', () => {
  bridge.onConsoleLog(writeHostLine)
  loadPostcodeSearch()
})
