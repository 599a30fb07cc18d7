import { CHANNELS, type Channel, type EventChannel } from './channels'
import type { ClaimResult, ClaimTask } from './claims'
import type { CrawlResult, CrawlTask, FinishedCrawl } from './crawl'
import type { UploadRequest } from './records'

/** The connection to the host, independent of its transport. */
export interface HostConnection {
  /** Resolves to the host's response; rejects with the host's message. */
  request(channel: string, args: unknown[]): Promise<unknown>
  message(channel: string, args: unknown[]): void
  subscribe(event: string, listener: (payload: unknown) => void): () => void
  unsubscribeAll(event: string): void
}

const RANDOM = 'abcdefghijklmnopqrstuvwxyz0123456789'
const runId = () =>
  `run_${Date.now()}_${Array.from({ length: 6 }, () => RANDOM[Math.floor(Math.random() * RANDOM.length)]).join('')}`

const withoutPassword = (request: unknown) =>
  request && typeof request === 'object'
    ? Object.fromEntries(Object.entries(request).filter(([key]) => !/pass|_pw$/i.test(key)))
    : request

type Method<C> =
  C extends Channel<'event', string, infer Payload>
    ? (callback: (payload: Payload) => void) => () => void
    : C extends Channel<'message', string, infer Call>
      ? Call
      : C extends Channel<string, string, (...args: infer Args) => infer Result>
        ? (...args: Args) => Promise<Result>
        : never

/** The page's method for a channel. */
function methodOf({ kind, name, log }: Channel, connection: HostConnection) {
  if (kind === 'event')
    return (callback: (payload: unknown) => void) => {
      const end = connection.subscribe(name, (payload) => {
        if (log) console.log(`${log} 수신:`, payload)
        if (typeof callback === 'function') callback(payload)
      })
      return () => {
        if (log) console.log(`${log} 리스너 제거`)
        end()
      }
    }
  return (...args: unknown[]) => {
    if (log) console.log(log, ...(log.endsWith(':') ? args.map(withoutPassword) : []))
    return kind === 'message' ? connection.message(name, args) : connection.request(name, args)
  }
}

/** In milliseconds after the result of a crawl: the event of its end may arrive a little later. */
const OWNED_AFTER_END_MS = 5000

/**
 * The page's API of the host, with a method for each channel. Only methods that differ from their channel are written
 * out.
 */
export function createDesktopBridge(connection: HostConnection) {
  const channelMethods = Object.fromEntries(
    Object.entries(CHANNELS).map(([method, channel]) => [method, methodOf(channel, connection)]),
  ) as { [M in keyof typeof CHANNELS]: Method<(typeof CHANNELS)[M]> }
  const { saveSettings, deleteSettings, getSettings, ...methods } = channelMethods

  const ownRuns = new Set<string>()
  /** A claim always resolves with its `outcome`. */
  function startCrawling(task: ClaimTask): Promise<ClaimResult>
  function startCrawling(task: CrawlTask): Promise<CrawlResult>
  function startCrawling(task: CrawlTask) {
    const id = runId()
    ownRuns.add(id)
    return channelMethods
      .startCrawling({ ...task, __runId: id })
      .finally(() => setTimeout(() => ownRuns.delete(id), OWNED_AFTER_END_MS))
  }

  return {
    ...methods,
    isDesktop: true as const,
    automation: { saveSettings, deleteSettings, getSettings },
    apiRequest: (
      method: string,
      url: string,
      data?: unknown,
      headers?: Record<string, string>,
      timeout?: number,
    ) => channelMethods.apiRequest({ method, url, data, headers, timeout }),
    uploadFile: (type: string, formData: UploadRequest['formData'], config: UploadRequest['config'] = {}) =>
      channelMethods.uploadFile({ type, formData, config }),
    downloadFile: (url: string, fileName: string) => channelMethods.downloadFile({ url, fileName }),
    saveFile: (fileName: string, base64Data: string) => channelMethods.saveFile({ fileName, base64Data }),
    kakaoLogin: (authUrl: string, redirectUri: string) => channelMethods.kakaoLogin({ authUrl, redirectUri }),
    onConfirmCard: (callback: () => void) => channelMethods.onConfirmCard(() => callback()),
    startCrawling,
    /** `owned`: this page started the run. */
    onCrawlingFinished: (callback: (run: FinishedCrawl) => void) =>
      channelMethods.onCrawlingFinished((run) => callback({ ...run, owned: ownRuns.has(run.id) })),
    removeAllListeners(channel: EventChannel) {
      console.log(`모든 ${channel} 리스너 제거`)
      connection.unsubscribeAll(channel)
    },
  }
}

export type DesktopBridge = ReturnType<typeof createDesktopBridge>

declare global {
  interface Window {
    DesktopBridge?: DesktopBridge
  }
}
