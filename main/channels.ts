import type { EventChannel, Events, MessageChannel, Messages, RequestChannel, Requests } from '@bridge'
import { failureText } from './failure-text'
import { log } from './log'

type Reply<C extends RequestChannel> = ReturnType<Requests[C]>
type RequestHandler<C extends RequestChannel> = (
  ...args: Parameters<Requests[C]>
) => Reply<C> | Promise<Reply<C>>
type MessageHandler<C extends MessageChannel> = (...args: Parameters<Messages[C]>) => void | Promise<void>

/** Throw this in a handler where the page's call must reject; any other error is answered as a failure record. */
export class RejectedCall extends Error {}

type Handler = (...args: unknown[]) => unknown
const requests = new Map<string, Handler>()
const messages = new Map<string, Handler>()
let sendToPage: ((event: EventChannel, payload: unknown) => void) | null = null

/** Answers a request of the page. What the handler throws reaches the page as `{success: false, error}`. */
export function handle<C extends RequestChannel>(channel: C, handler: RequestHandler<C>) {
  requests.set(channel, handler as Handler)
}

/** Receives a message of the page that gets no answer. */
export function listen<C extends MessageChannel>(channel: C, handler: MessageHandler<C>) {
  messages.set(channel, handler as Handler)
}

/** Tells the page; without a living page nothing happens. */
export function send<E extends EventChannel>(
  event: E,
  ...payload: Events[E] extends undefined ? [] : [Events[E]]
) {
  sendToPage?.(event, payload[0])
}

let loadedAt = 0
const pageListeners = new Set<(connected: boolean) => void>()

/** Hears of every page that is loaded, and of its end. */
export const onPageConnection = (listener: (connected: boolean) => void) => void pageListeners.add(listener)

/** The main window hands over the road to its page after every load, and takes it away when the page ends. */
export function connectPage(road: typeof sendToPage) {
  sendToPage = road
  loadedAt = road ? Date.now() : 0
  for (const listener of pageListeners) listener(road !== null)
}

/** When the present page was loaded; 0 while there is none. */
export const pageLoadedAt = () => loadedAt

export const registeredChannels = () => [...requests.keys(), ...messages.keys()]

let resolveFirstCall = () => {}
/** Settles when a page asks for something the first time: its scripts run, so the program has come up. */
export const firstCall = new Promise<void>((resolve) => (resolveFirstCall = resolve))

/** A call that arrived from the main window's top frame. Rejects only for unknown channels and `RejectedCall`. */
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
