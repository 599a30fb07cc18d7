// Runs in the main window's page before its own scripts and publishes the bridge. Browser code.
import type { ConsoleLogEntry } from '@bridge/records'
import { createDesktopBridge, type HostConnection } from '@bridge/desktop-bridge'
import { decode, encode, type Call, type Event, type Notice, type Reply } from '@bridge/wire'
import type { HostWay } from '../platform/chromium/page-side'

const way = window.corvantaWay as HostWay
delete window.corvantaWay

type Listener = (payload: unknown) => void
const waiting = new Map<string, { resolve(result: unknown): void; reject(error: Error): void }>()
const listeners = new Map<string, Set<Listener>>()
// Answers to calls of an earlier load of the page must not be taken for this one's.
const load = Math.random().toString(36).slice(2, 8)
let calls = 0

const line: HostConnection = {
  request: (call, args) =>
    new Promise((resolve, reject) => {
      const id = `${load}-${++calls}`
      waiting.set(id, { resolve, reject })
      way.send(encode({ id, call, args } satisfies Call))
    }),
  message: (notice, args) => way.send(encode({ notice, args } satisfies Notice)),
  subscribe: (event, listener) => {
    const heard = listeners.get(event) ?? new Set()
    listeners.set(event, heard.add(listener))
    return () => void heard.delete(listener)
  },
  unsubscribeAll: (event) => listeners.get(event)?.clear(),
}

way.hear = (text) => {
  const said: Reply & Event = decode(text)
  if (said.event) return [...(listeners.get(said.event) ?? [])].forEach((listener) => listener(said.payload))
  const caller = waiting.get(said.id)
  waiting.delete(said.id)
  if (said.refused === undefined) caller?.resolve(said.result)
  else caller?.reject(new Error(said.refused))
}

const bridge = createDesktopBridge(line)
Object.defineProperty(window, 'DesktopBridge', { value: Object.freeze(bridge), enumerable: true })

function writeHostLine({ timestamp, level, message, data }: ConsoleLogEntry) {
  const write = level === 'error' ? console.error : level === 'warn' ? console.warn : console.log
  write(`[${timestamp}] [Background] ${message}`, data || '')
}

/** The search for postal addresses is the only outside script that most screens need sooner or later. */
function loadPostcodeSearch() {
  const source = window.corvantaSettings?.postcodeScript
  if (!source || [...document.scripts].some((script) => script.src === source)) return
  const script = document.createElement('script')
  script.src = source
  script.async = true
  script.onerror = (error) => {
    console.error(`외부 스크립트 로드 실패: ${source}`, error)
    console.error('다음 우편번호 스크립트 로드 실패:', error)
    script.remove()
  }
  document.head.append(script)
}

addEventListener('DOMContentLoaded', () => {
  bridge.onConsoleLog(writeHostLine)
  loadPostcodeSearch()
})
