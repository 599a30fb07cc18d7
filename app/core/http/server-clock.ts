import type { HttpResponse } from './error'

let difference = 0

/** Sets the clock by the `Date` header of a response. */
export function readServerClock({ headers }: Pick<HttpResponse, 'headers'>): void {
  const time = Date.parse(headers.date ?? '')
  if (time) difference = time - Date.now()
}

/** Epoch milliseconds for comparisons with times of the server: an office computer's clock can be hours off. */
export const serverNow = (): number => Date.now() + difference
