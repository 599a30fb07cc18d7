import { format } from 'node:util'
import type { ConsoleLogEntry } from '@bridge'
import { send } from './channels'
import { isNoise, withoutSecrets } from './log'

let sending = false

/** Writes a line to the console of the page's developer tools. */
export function sendLogLine(level: ConsoleLogEntry['level'], message: string) {
  // Sending may itself log a line, which must not be sent again.
  if (sending) return
  sending = true
  try {
    send('console-log', { level, message, data: null, timestamp: new Date().toISOString() })
  } catch {
    // The line is on the host's own console.
  } finally {
    sending = false
  }
}

/** Copies the host's console output to the page, and drops known noise. */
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
