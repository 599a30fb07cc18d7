import { format } from 'node:util'
import type { ConsoleLogEntry } from '@bridge'
import { send } from './channels'
import { isNoise, withoutSecrets } from './log'

let sending = false

/** Shows a line in the console of the page's developer tools. */
export function sendLogLine(level: ConsoleLogEntry['level'], message: string, data: unknown = null) {
  // Sending may itself write a line, which must not be sent again.
  if (sending) return
  sending = true
  try {
    send('console-log', { level, message, data, timestamp: new Date().toISOString() })
  } catch {
    // The line stands on the host's own console.
  } finally {
    sending = false
  }
}

/** From now on the page hears what the host writes, and known noise is written nowhere. */
export function mirrorConsole() {
  const { log, error, warn } = console
  const textOf = (args: unknown[]) => String(withoutSecrets(format(...args)))
  console.log = (...args) => {
    log(...args)
    sendLogLine('log', textOf(args))
  }
  console.error = (...args) => {
    const text = textOf(args)
    if (isNoise(text)) return
    error(...args)
    sendLogLine('error', text)
  }
  console.warn = (...args) => {
    if (!isNoise(format(...args))) warn(...args)
  }
}
