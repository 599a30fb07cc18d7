import { stripVTControlCharacters } from 'node:util'

const secrets = new Set<string>()

/** From now on no log line, error text or result shows these values. */
export function keepSecret(...values: unknown[]) {
  for (const value of values) {
    const text = String(value ?? '').trim()
    if (text.length >= 3) secrets.add(text)
  }
}

/**
 * The text as it may be logged or shown. The automation library adds a call log to its errors that quotes typed
 * values and the page's own HTML: of that, only what it waited for is kept.
 */
export function redact(text: string): string {
  const [message, callLog = ''] = stripVTControlCharacters(text).split(/\n*\s*Call log:\s*/)
  const waitedFor = /waiting for [^\n]*/.exec(callLog)?.[0]
  let shown = message.trim() + (waitedFor ? ` (${waitedFor})` : '')
  for (const secret of secrets) shown = shown.replaceAll(secret, '***')
  return shown.replace(/(?<!\d)(\d{6})-\d{7}(?!\d)/g, '$1-*******')
}

/** The text of whatever was thrown, fit for a log line or a result. */
export const messageOf = (error: unknown) => redact(error instanceof Error ? error.message : String(error))
