import { CHANNELS, type Channel, type EventChannel } from './channels'
import type { ClaimResult, ClaimTask } from './claims'
import type { CrawlResult, CrawlTask, FinishedCrawl } from './crawl'
import type { UploadRequest } from './records'

/** The way to the host, whatever carries it. */
export interface HostLine {
  /** Settles with the host's answer; rejects with the host's own text. */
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

/** What the page calls for a channel. */
function methodOf({ kind, name, log }: Channel, line: HostLine) {
  if (kind === 'event')
    return (callback: (payload: unknown) => void) => {
      const end = line.subscribe(name, (payload) => {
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
    return kind === 'message' ? line.message(name, args) : line.request(name, args)
  }
}

/** How long a page still owns a crawl after its answer: the event about its end may come a little later. */
const OWNED_AFTER_END = 5000

/**
 * The page's only way to the host: a method for each channel. Written out here are only those that the page calls
 * otherwise than the channel is laid.
 */
export function createDesktopBridge(line: HostLine) {
  const made = Object.fromEntries(
    Object.entries(CHANNELS).map(([method, channel]) => [method, methodOf(channel, line)]),
  ) as { [M in keyof typeof CHANNELS]: Method<(typeof CHANNELS)[M]> }
  const { saveSettings, deleteSettings, getSettings, ...methods } = made

  const ownRuns = new Set<string>()
  /** A claim always answers its outcome and never rejects. */
  function startCrawling(task: ClaimTask): Promise<ClaimResult>
  function startCrawling(task: CrawlTask): Promise<CrawlResult>
  function startCrawling(task: CrawlTask) {
    const id = runId()
    ownRuns.add(id)
    return made
      .startCrawling({ ...task, __runId: id })
      .finally(() => setTimeout(() => ownRuns.delete(id), OWNED_AFTER_END))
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
    ) => made.apiRequest({ method, url, data, headers, timeout }),
    uploadFile: (type: string, formData: UploadRequest['formData'], config: UploadRequest['config'] = {}) =>
      made.uploadFile({ type, formData, config }),
    downloadFile: (url: string, fileName: string) => made.downloadFile({ url, fileName }),
    saveFile: (fileName: string, base64Data: string) => made.saveFile({ fileName, base64Data }),
    kakaoLogin: (authUrl: string, redirectUri: string) => made.kakaoLogin({ authUrl, redirectUri }),
    onConfirmCard: (callback: () => void) => made.onConfirmCard(() => callback()),
    startCrawling,
    /** `owned`: this page started the run. */
    onCrawlingFinished: (callback: (run: FinishedCrawl) => void) =>
      made.onCrawlingFinished((run) => callback({ ...run, owned: ownRuns.has(run.id) })),
    removeAllListeners(channel: EventChannel) {
      console.log(`모든 ${channel} 리스너 제거`)
      line.unsubscribeAll(channel)
    },
  }
}

export type DesktopBridge = ReturnType<typeof createDesktopBridge>

declare global {
  interface Window {
    DesktopBridge?: DesktopBridge
  }
}
