/** Barcode scanners type like a keyboard, only much faster. One detector listens for the whole page. */

export interface ScannerSettings {
  /** Shortest code that counts as a scan. */
  minLength?: number
  /** Longest average time per character, in milliseconds. */
  maxMsPerCharacter?: number
  /** Quiet time after the last key after which the characters are tested without an end key. */
  quietMs?: number
  endKeys?: string[]
  /** Withhold the keys of a run from the page. */
  swallowKeys?: boolean
  /**
   * Hear scans that land in a field, too: the field gets back what it held. Nobody types that fast. Fields that take
   * scans themselves bear `data-takes-scans`.
   */
  inFields?: boolean | (() => boolean)
  onScan: (code: string) => void
  onReject?: (reason: ScanFault) => void
}

type ScanFault = 'too-short' | 'too-slow'

/** Whether a run of keys is a scan: null when it is, else what speaks against it. */
export function judgeRun(
  length: number,
  tookMs: number,
  limits: { minLength: number; maxMsPerCharacter: number },
): ScanFault | null {
  if (length < limits.minLength) return 'too-short'
  return tookMs / length > limits.maxMsPerCharacter ? 'too-slow' : null
}

/** Typing belongs to the field that has the focus; the detector leaves it alone. */
function isEditable(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  if (target.isContentEditable) return true
  if (target instanceof HTMLInputElement)
    return !['button', 'checkbox', 'radio', 'submit', 'reset', 'file', 'range', 'color'].includes(target.type)
  return target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
}

/** Between two characters of a scanner, in milliseconds; quick fingers take twice as long. */
const SCANNER_MS = 50

/** What runs into a field, how many of its characters came as from a scanner, and what the field held before. */
interface Burst {
  field: HTMLInputElement | HTMLTextAreaElement
  held: string
  code: string
  quick: number
  last: number
}
let burst: Burst | null = null

/** Hears a scan that lands in a field. */
function hearInField(event: KeyboardEvent, settings: Required<ScannerSettings>) {
  const { target: field, timeStamp } = event
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  if (!isField || event.isComposing || field.closest('[data-takes-scans]')) return
  if (burst?.field !== field || timeStamp - burst.last > settings.quietMs) burst = null
  const character = characterOf(event)
  if (character) {
    burst ??= { field, held: field.value, code: '', quick: 0, last: -Infinity }
    if (timeStamp - burst.last <= SCANNER_MS) burst.quick++
    burst.code += character
    burst.last = timeStamp
  } else if (settings.endKeys.includes(event.key) && burst) {
    const { held, code, quick } = burst
    burst = null
    // A busy page may hold up a key or two.
    if (code.length < settings.minLength || quick < 0.7 * code.length) return
    event.preventDefault()
    event.stopImmediatePropagation()
    field.value = held
    field.dispatchEvent(new Event('input', { bubbles: true }))
    settings.onScan(code)
  }
}

/** What was asked for, the newest last and in force; no settings keep quiet. Taking one away brings back the one before. */
const attached: { settings: Required<ScannerSettings> | null }[] = []
const inForce = () => attached[attached.length - 1]?.settings
let run = ''
let startedAt = 0
let lastAt = 0
let timer: ReturnType<typeof setTimeout> | undefined

function finish() {
  clearTimeout(timer)
  const settings = inForce()
  const code = run
  run = ''
  if (!settings || !code) return
  const fault = judgeRun(code.length, lastAt - startedAt, settings)
  if (fault) settings.onReject(fault)
  else settings.onScan(code)
}

/** The character of a key; also while the keyboard is switched to Hangul, where a scanner's letters arrive as jamo. */
function characterOf(event: KeyboardEvent): string {
  if (/^[ -~]$/.test(event.key)) return event.key
  const letter = /^Key([A-Z])$/.exec(event.code)?.[1] ?? ''
  return event.key.length === 1 ? (event.shiftKey ? letter : letter.toLowerCase()) : ''
}

function onKeydown(event: KeyboardEvent) {
  const settings = inForce()
  if (!settings || event.ctrlKey || event.altKey || event.metaKey) return
  if (isEditable(event.target)) {
    const { inFields } = settings
    if (typeof inFields === 'function' ? inFields() : inFields) hearInField(event, settings)
    return
  }
  const ends = settings.endKeys.includes(event.key)
  const character = ends ? '' : characterOf(event)
  // Enter and the space bar press the focused button, unless a run is under way.
  if (!run && (ends || character === ' ')) return
  if (!ends && !character) return
  if (settings.swallowKeys) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  if (ends) return finish()
  lastAt = event.timeStamp
  if (!run) startedAt = lastAt
  run += character
  clearTimeout(timer)
  timer = setTimeout(finish, settings.quietMs)
}

function push(settings: Required<ScannerSettings> | null): () => void {
  const entry = { settings }
  if (!attached.length) document.addEventListener('keydown', onKeydown, true)
  attached.push(entry)
  run = ''
  return () => {
    const index = attached.indexOf(entry)
    if (index < 0) return
    attached.splice(index, 1)
    run = ''
    if (!attached.length) document.removeEventListener('keydown', onKeydown, true)
  }
}

/** Both operations answer the function that undoes them; calling it twice does no harm. */
export const barcodeScannerDetector = {
  attach: (settings: ScannerSettings): (() => void) =>
    push({
      minLength: 6,
      maxMsPerCharacter: 50,
      quietMs: 100,
      endKeys: ['Enter'],
      swallowKeys: false,
      inFields: false,
      onReject: () => {},
      ...settings,
    }),
  /** Keeps quiet while a picker or dialog is open. */
  pause: (): (() => void) => push(null),
  isAttached: () => attached.some(({ settings }) => settings !== null),
}
