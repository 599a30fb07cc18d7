import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

/** One request to a mock site. */
export interface Visit {
  /** First label of the host name: "haimedi" for haimedi.localhost. */
  host: string
  method: string
  path: string
  query: URLSearchParams
  form: URLSearchParams
  cookies: Record<string, string>
}
export interface Reply {
  status?: number
  headers?: Record<string, string>
  body?: string
}
export interface Site {
  port: number
  /** All requests, in order. */
  visits: Visit[]
  /** Response time in milliseconds. */
  delay: number
  close(): Promise<void>
}

export const redirect = (location: string, headers: Record<string, string> = {}): Reply => ({
  status: 302,
  headers: { location, ...headers },
})

export const escapeHtml = (text: string) =>
  text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)

/** Serves a mock site on the loopback address. Another port is used if `port` is taken. */
export async function startSite(
  /** Returns HTML, a whole reply, or nothing for "not found". */
  answer: (visit: Visit) => Promise<Reply | string | undefined> | Reply | string | undefined,
  port = 0,
): Promise<Site> {
  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '/', `http://${request.headers.host}`)
    let body = ''
    for await (const chunk of request.setEncoding('utf8')) body += chunk
    const visit: Visit = {
      host: url.hostname.split('.')[0],
      method: request.method ?? 'GET',
      path: url.pathname,
      query: url.searchParams,
      form: new URLSearchParams(body),
      cookies: Object.fromEntries(new URLSearchParams(request.headers.cookie?.replace(/;\s*/g, '&'))),
    }
    site.visits.push(visit)
    if (site.delay) await pause(site.delay)
    const reply = (await answer(visit)) ?? { status: 404, body: '페이지를 찾을 수 없습니다.' }
    const {
      status = 200,
      headers = {},
      body: text = '',
    } = typeof reply === 'string' ? { body: reply } : reply
    response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', ...headers }).end(text)
  })
  const listen = (at: number) =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject).listen(at, '127.0.0.1', resolve)
    })
  await listen(port).catch(() => listen(0))
  const site: Site = {
    port: (server.address() as AddressInfo).port,
    visits: [],
    delay: 0,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
  return site
}
