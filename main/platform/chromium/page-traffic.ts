import { log } from '../../log'
import type { Devtools } from './devtools'

interface PageResponse {
  status: number
  headers: Record<string, string>
  body: Buffer
}

interface Paused {
  requestId: string
  request: { url: string }
  frameId: string
  resourceType: string
  responseStatusCode?: number
  responseHeaders?: { name: string; value: string }[]
}

const asList = (headers: Record<string, string>) =>
  Object.entries(headers).map(([name, value]) => ({ name, value }))

/** Intercepts requests of all windows, frames and workers: serves the page's files, blocks pages, changes headers. */
export class PageTraffic {
  /** Serves all requests to `origin`. */
  files: { origin: string; answer(path: string): Promise<PageResponse> } | null = null
  /** Called with the URL of every document before it is loaded. Return true to block it. */
  readonly documentFilters = new Set<(address: string, frameId: string) => boolean>()
  /** Changes the response headers of the named hosts. */
  headers: {
    hosts: string[]
    rewrite(address: string, headers: [string, string][]): [string, string][]
  } | null = null

  constructor(private browser: Devtools) {
    browser.on('Fetch.requestPaused', (paused: Paused) => {
      this.handleRequest(paused).catch((error) => {
        // Without a response the page would wait forever.
        const failed = { requestId: paused.requestId, errorReason: 'Failed' }
        browser.send('Fetch.failRequest', failed).catch(() => {})
        if (!/Invalid InterceptionId|closed|has ended/.test(String(error)))
          log.warn('Window', '요청 처리 실패:', error)
      })
    })
  }

  async start() {
    const patterns: { urlPattern: string; resourceType?: 'Document'; requestStage?: 'Response' }[] = [
      { urlPattern: '*', resourceType: 'Document' },
    ]
    if (this.files) patterns.push({ urlPattern: this.files.origin + '/*' })
    for (const host of this.headers?.hosts ?? [])
      patterns.push({ urlPattern: `*://${host}/*`, requestStage: 'Response' })
    await this.browser.send('Fetch.enable', { patterns })
  }

  private async handleRequest({ requestId, request, frameId, resourceType, ...response }: Paused) {
    if (response.responseStatusCode) {
      const headers = (response.responseHeaders ?? []).map(({ name, value }): [string, string] => [
        name,
        value,
      ])
      const changed = this.headers!.rewrite(request.url, headers)
      const answer = {
        requestId,
        responseCode: response.responseStatusCode,
        responseHeaders: changed.map(([name, value]) => ({ name, value })),
      }
      const isRedirect = /^3/.test(`${response.responseStatusCode}`)
      if (resourceType !== 'Document' || isRedirect)
        return this.browser.send('Fetch.continueResponse', answer)
      // The browser has already checked the original headers of a document. Only a new response applies the changed ones.
      const { body, base64Encoded } = await this.browser.send('Fetch.getResponseBody', { requestId })
      return this.browser.send('Fetch.fulfillRequest', {
        ...answer,
        body: base64Encoded ? body : Buffer.from(body).toString('base64'),
      })
    }
    const url = new URL(request.url)
    if (this.files && url.origin === this.files.origin) {
      const { status, headers, body } = await this.files.answer(decodeURIComponent(url.pathname))
      return this.browser.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: asList(headers),
        body: body.toString('base64'),
      })
    }
    const stopped =
      resourceType === 'Document' && [...this.documentFilters].some((stops) => stops(request.url, frameId))
    if (stopped) await this.browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    else await this.browser.send('Fetch.continueRequest', { requestId })
  }
}
