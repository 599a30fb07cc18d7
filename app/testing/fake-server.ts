/*
 * Replaces `$http.request` with a mock that looks each request up in `serverPaths` and passes its
 * merged input to the test's answer. Requests to a declared path are logged before the answer
 * runs, so refused ones appear in the log too. The reply is then framed by the options of that
 * path.
 */
import { vi } from 'vitest'
import { serverPaths, type Input, type PathName, type ServerPath } from '@bridge/server'
import { $http, HttpError, type HttpRequest } from '@/core'

type Answers = { [On in PathName]?: (input: Input<On>) => unknown }

/**
 * Answers the page's requests without HTTP: `fakeServer({ 'POST /order': () => ({ orderId: 7 }) })`. An answer that
 * throws makes the request fail, see `refusal` and `networkError`. Returns the requests in order.
 */
export function fakeServer(answers: Answers): [on: PathName, input: Record<string, unknown>][] {
  const asked: [PathName, Record<string, unknown>][] = []
  vi.spyOn($http, 'request').mockImplementation(async (request: HttpRequest): Promise<any> => {
    // `/api/order/7` becomes `/order/7`. Relative URLs are resolved against the page's location.
    const path = new URL(request.url, location.href).pathname.replace(/^\/api(?=\/)/, '')
    for (const on of Object.keys(serverPaths) as PathName[]) {
      const [method, address] = on.split(' ')
      // `/automationFailure/:num` becomes `^/automationFailure/(?<num>[^/]+)$`, so a parameter
      // covers one segment and arrives as a string.
      const pattern = new RegExp(`^${address.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`)
      const named = method.toLowerCase() === request.method && pattern.exec(path)
      if (!named) continue
      const { data } = request
      const body = data instanceof FormData ? Object.fromEntries(data) : (data as object)
      // On equal names the body wins over the query, and the query over the path.
      const input = { ...named.groups, ...request.params, ...body }
      asked.push([on, input])
      const answer = answers[on] as ((input: unknown) => unknown) | undefined
      if (!answer) throw refusal(404, `The test answers nothing to ${on}`)
      const { options }: ServerPath<unknown, unknown> = serverPaths[on]
      // An answer may return nothing: the path's success message, or else an empty object, takes
      // its place.
      const reply =
        (await answer(input)) ?? (options.successMessage ? { message: options.successMessage } : {})
      const framed = options.envelope === 'doubled' ? { status: 'success', data: reply } : reply
      return { data: framed, status: options.status ?? 200, statusText: 'OK', headers: {}, config: request }
    }
    throw refusal(404, `No path is called ${request.method} ${path}`)
  })
  // Returned while still empty; the same array fills up as requests arrive.
  return asked
}

export const refusal = (status: number, message = '거절', more: object = {}): HttpError => {
  const config = { url: '' }
  const response = { status, data: { message, ...more }, statusText: '', headers: {}, config }
  return new HttpError(message, config, { response })
}

/** The request was sent but got no response. */
export const networkError = (): HttpError =>
  new HttpError('Network Error', { url: '' }, { code: 'ERR_NETWORK' })
