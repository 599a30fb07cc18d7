import type { EventChannel, Events, MessageChannel, Messages, RequestChannel, Requests } from '@bridge'
import { failureText } from './failure-text'
import { log } from './log'

type Reply<C extends RequestChannel> = ReturnType<Requests[C]>
type RequestHandler<C extends RequestChannel> = (
  ...args: Parameters<Requests[C]>
) => Reply<C> | Promise<Reply<C>>
type MessageHandler<C extends MessageChannel> = (...args: Parameters<Messages[C]>) => void | Promise<void>

/** Thrown in a handler, it rejects the page's call. Other errors become `{ success: false, error }`. */
export class RejectedCall extends Error {}

type Handler = (...args: unknown[]) => unknown
const requests = new Map<string, Handler>()
const messages = new Map<string, Handler>()
let sendToPage: ((event: EventChannel, payload: unknown) => void) | null = null

/** Registers the handler of a request. */
export function handle<C extends RequestChannel>(channel: C, handler: RequestHandler<C>) {
  requests.set(channel, handler as Handler)
}

/** Registers the handler of a message, which has no response. */
export function listen<C extends MessageChannel>(channel: C, handler: MessageHandler<C>) {
  messages.set(channel, handler as Handler)
}

/** Sends an event to the page. Does nothing if there is no page. */
export function send<E extends EventChannel>(
  event: E,
  ...payload: Events[E] extends undefined ? [] : [Events[E]]
) {
  sendToPage?.(event, payload[0])
}

let loadedAt = 0
const pageListeners = new Set<(connected: boolean) => void>()

/** Called when a page has loaded, and when it ends. */
export const onPageConnection = (listener: (connected: boolean) => void) => void pageListeners.add(listener)

/** The main window calls this after every load, and with null when the page ends. */
export function connectPage(send: typeof sendToPage) {
  sendToPage = send
  loadedAt = send ? Date.now() : 0
  for (const listener of pageListeners) listener(send !== null)
}

/** Load time of the current page, or 0 if there is none. */
export const pageLoadedAt = () => loadedAt

export const registeredChannels = () => [...requests.keys(), ...messages.keys()]

let resolveFirstCall = () => {}
/** Resolves with the first request of a page: its scripts run, so the program has started successfully. */
export const firstCall = new Promise<void>((resolve) => (resolveFirstCall = resolve))

/** Runs the handler of a request. Rejects only for unknown channels and `RejectedCall`. */
export async function answer(channel: string, args: unknown[]): Promise<unknown> {
  resolveFirstCall()
  const handler = requests.get(channel)
  if (!handler) throw new RejectedCall(`이 프로그램에 없는 기능입니다: ${channel}`)
  try {
    return await handler(...args)
  } catch (error) {
    if (error instanceof RejectedCall) throw error
    log.error('Bridge', `${channel}:`, error)
    return { success: false, error: failureText(error) }
  }
}

export async function receive(channel: string, args: unknown[]) {
  try {
    await messages.get(channel)?.(...args)
  } catch (error) {
    log.error('Bridge', `${channel}:`, error)
  }
}
