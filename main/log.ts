import { appendFileSync, existsSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { userData } from './paths'

type LogLevel = 'info' | 'warn' | 'error'

const MAX_FILE_SIZE = 5 * 1024 * 1024
const SECRET_KEY = /pass(word|wd|phrase)?$|_pw$|^pw$|pwd$|token|secret|authorization|api_?key|resident/i

/** Lines of the update client without useful information. */
export function isNoise(text: string) {
  return (
    (text.includes('incorrect header check') && !/[bB]lockmap/.test(text)) ||
    text.includes('disableWebInstaller')
  )
}

/** Secrets inside a text: tokens, resident numbers, and URL parameters that sign in anyone who opens the URL. */
const SECRETS_IN_TEXT: [RegExp, string][] = [
  [/\b(Bearer|token) [\w.~+/=-]{8,}/gi, '$1 ***'],
  [/(?<!\d)(\d\d(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01]))-?[1-8]\d{6}(?!\d)/g, '$1-*******'],
  [/([?&][^=&\s]*(?:token|key|code|pass|pw|secret)[^=&\s]*=)[^&\s'"]+/gi, '$1***'],
]

/** Returns the data without passwords, tokens and resident numbers. */
export function withoutSecrets(data: unknown, depth = 0): unknown {
  if (typeof data === 'string')
    return SECRETS_IN_TEXT.reduce((text, [secret, shown]) => text.replace(secret, shown), data)
  if (typeof data !== 'object' || data === null || depth > 5) return data
  if (data instanceof Error) return withoutSecrets(data.stack ?? data.message)
  if (ArrayBuffer.isView(data)) return `(${data.byteLength} bytes)`
  if (Array.isArray(data)) return data.map((item) => withoutSecrets(item, depth + 1))
  return Object.fromEntries(
    Object.entries(data).map(([key, value]) => [
      key,
      value && SECRET_KEY.test(key) ? '***' : withoutSecrets(value, depth + 1),
    ]),
  )
}

const patients = new Set<string>()

/** Writes "○○○" instead of this name to the log file. The console and the page still show the name. */
export function keepOutOfLogFile(name: unknown) {
  const text = String(name ?? '').trim()
  if (text.length > 1) patients.add(text)
}

/** File names contain patients' names, and disk errors contain file names. */
const DOCUMENT = /([/\\])[^/\\'"\n]*[가-힣][^/\\'"\n]*(\.\w{2,5})\b/g

function withoutPatients(line: string) {
  let text = line.replace(DOCUMENT, '$1○○○$2')
  for (const name of patients) text = text.replaceAll(name, '○○○')
  return text
}

function appendToLogFile(line: string) {
  try {
    const folder = join(userData(), 'logs')
    const file = join(folder, 'main.log')
    mkdirSync(folder, { recursive: true })
    if (existsSync(file) && statSync(file).size > MAX_FILE_SIZE)
      renameSync(file, join(folder, 'main.old.log'))
    appendFileSync(file, withoutPatients(line) + '\n')
  } catch {
    // The disk is full or read-only. The line is still on the console.
  }
}

function write(level: LogLevel, prefix: string, message: string, data?: unknown, saved = true) {
  const shown = withoutSecrets(data)
  const detail =
    data === undefined ? '' : ' ' + (typeof shown === 'string' ? shown : inspect(shown, { breakLength: 160 }))
  const text = (prefix ? `[${prefix}] ` : '') + withoutSecrets(message) + detail
  if (isNoise(text)) return
  console[level === 'info' ? 'log' : level](text)
  if (saved) appendToLogFile(`${new Date().toISOString()} ${level.padEnd(5)} ${text}`)
}

/** `log.warn('Crawler', '복구 표식 기록 실패(무시):', error)` writes "[Crawler] 복구 표식 기록 실패(무시): ...". */
export const log = {
  info: (prefix: string, message: string, data?: unknown) => write('info', prefix, message, data),
  warn: (prefix: string, message: string, data?: unknown) => write('warn', prefix, message, data),
  error: (prefix: string, message: string, data?: unknown) => write('error', prefix, message, data),
  /** For lines that name a patient: written to the console and the page, never to the log file. */
  unsaved: (prefix: string, message: string) => write('info', prefix, message, undefined, false),
}
