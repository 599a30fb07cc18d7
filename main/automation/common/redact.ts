import { stripVTControlCharacters } from 'node:util'

const secrets = new Set<string>()

/** Hides these values in all later log lines, error texts and results. */
export function keepSecret(...values: unknown[]) {
  for (const value of values) {
    const text = String(value ?? '').trim()
    if (text.length >= 3) secrets.add(text)
  }
}

/**
 * Removes secrets and resident numbers. Errors of the automation library end with a call log that quotes typed values
 * and HTML. Only the element that it waited for is kept.
 */
export function redact(text: string): string {
  const [message, callLog = ''] = stripVTControlCharacters(text).split(/\n*\s*Call log:\s*/)
  const waitedFor = /waiting for [^\n]*/.exec(callLog)?.[0]
  let shown = message.trim() + (waitedFor ? ` (${waitedFor})` : '')
  for (const secret of secrets) shown = shown.replaceAll(secret, '***')
  return shown.replace(/(?<!\d)(\d{6})-\d{7}(?!\d)/g, '$1-*******')
}

/** The message of anything thrown, without secrets. */
export const messageOf = (error: unknown) => redact(error instanceof Error ? error.message : String(error))
