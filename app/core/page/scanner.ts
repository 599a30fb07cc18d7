/** Barcode scanners type like a keyboard, only much faster. One detector listens for the whole page. */

export interface ScannerSettings {
  /** Shortest code that counts as a scan. */
  minLength?: number
  /** Longest average time per character, in milliseconds. */
  maxMsPerCharacter?: number
  /** Pause in milliseconds that ends a scan without an end key. */
  quietMs?: number
  endKeys?: string[]
  /** Withhold the keys of a run from the page. */
  swallowKeys?: boolean
  /**
   * Also detect scans typed into a field, and restore the field's value. Fields marked `data-takes-scans` keep the
   * scan.
   */
  inFields?: boolean | (() => boolean)
  onScan: (code: string) => void
  onReject?: (reason: ScanFault) => void
}

type ScanFault = 'too-short' | 'too-slow'

/** Null if the keys are a scan, else the reason why not. */
export function judgeRun(
  length: number,
  tookMs: number,
  limits: { minLength: number; maxMsPerCharacter: number },
): ScanFault | null {
  if (length < limits.minLength) return 'too-short'
  return tookMs / length > limits.maxMsPerCharacter ? 'too-slow' : null
}

function isEditable(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  if (target.isContentEditable) return true
  if (target instanceof HTMLInputElement)
    return !['button', 'checkbox', 'radio', 'submit', 'reset', 'file', 'range', 'color'].includes(target.type)
  return target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
}

/** Longest time between two characters of a scanner. Fast typists need twice as long. */
const MAX_SCANNER_GAP_MS = 50

const MIN_SCAN_LENGTH = 6

/** Characters that followed each other at a scanner's speed. */
const quickKeys = { count: 0, last: -Infinity }
function countQuickKeys({ key, timeStamp, ctrlKey, metaKey, altKey }: KeyboardEvent) {
  if ((key.length > 1 && key !== 'Process') || ctrlKey || metaKey || altKey) return
  quickKeys.count = timeStamp - quickKeys.last <= MAX_SCANNER_GAP_MS ? quickKeys.count + 1 : 1
  quickKeys.last = timeStamp
}
if (typeof document !== 'undefined') document.addEventListener('keydown', countQuickKeys, true)

/** Whether a scanner sent this Enter, as the end of a code. */
export const endsScan = ({ timeStamp }: KeyboardEvent) =>
  quickKeys.count >= MIN_SCAN_LENGTH && timeStamp - quickKeys.last <= MAX_SCANNER_GAP_MS

/** Milliseconds since the last typed character. */
export const timeSinceTyping = () => performance.now() - quickKeys.last

/** Characters typed into a field. `held`: its value before; `quick`: number of characters at a scanner's speed. */
interface Burst {
  field: HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement
  held: string
  code: string
  quick: number
  last: number
}
let burst: Burst | null = null

function detectInField(event: KeyboardEvent, settings: Required<ScannerSettings>) {
  const { target: field, timeStamp } = event
  const isText = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
  // In a list, the first characters choose another option.
  if (
    !(isText || field instanceof HTMLSelectElement) ||
    event.isComposing ||
    field.closest('[data-takes-scans]')
  )
    return
  if (burst?.field !== field || timeStamp - burst.last > settings.quietMs) burst = null
  const character = characterOf(event)
  if (character) {
    burst ??= { field, held: field.value, code: '', quick: 0, last: -Infinity }
    if (timeStamp - burst.last <= MAX_SCANNER_GAP_MS) burst.quick++
    burst.code += character
    burst.last = timeStamp
  } else if (settings.endKeys.includes(event.key) && burst) {
    const { held, code, quick } = burst
    burst = null
    // A busy page may delay some keys.
    if (code.length < settings.minLength || quick < 0.7 * code.length) return
    event.preventDefault()
    event.stopImmediatePropagation()
    field.value = held
    field.dispatchEvent(new Event(isText ? 'input' : 'change', { bubbles: true }))
    settings.onScan(code)
  }
}

/** Only the last entry is active; null settings pause scanning. Removing it activates the one before. */
const attached: { settings: Required<ScannerSettings> | null }[] = []
const activeSettings = () => attached[attached.length - 1]?.settings
let run = ''
let startedAt = 0
let lastAt = 0
let timer: ReturnType<typeof setTimeout> | undefined

function finish() {
  clearTimeout(timer)
  const settings = activeSettings()
  const code = run
  run = ''
  if (!settings || !code) return
  const fault = judgeRun(code.length, lastAt - startedAt, settings)
  if (fault) settings.onReject(fault)
  else settings.onScan(code)
}

/** The typed character. In Hangul mode a scanner's letters arrive as jamo, so they are read from `code`. */
function characterOf(event: KeyboardEvent): string {
  if (/^[ -~]$/.test(event.key)) return event.key
  const letter = /^Key([A-Z])$/.exec(event.code)?.[1] ?? ''
  return event.key.length === 1 ? (event.shiftKey ? letter : letter.toLowerCase()) : ''
}

function onKeydown(event: KeyboardEvent) {
  const settings = activeSettings()
  if (!settings || event.ctrlKey || event.altKey || event.metaKey) return
  if (isEditable(event.target)) {
    const { inFields } = settings
    if (typeof inFields === 'function' ? inFields() : inFields) detectInField(event, settings)
    return
  }
  const ends = settings.endKeys.includes(event.key)
  const character = ends ? '' : characterOf(event)
  // Enter and the space bar press the focused button, unless a scan is in progress.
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

/** `attach` and `pause` return a function that undoes them; calling it twice is safe. */
export const barcodeScannerDetector = {
  attach: (settings: ScannerSettings): (() => void) =>
    push({
      minLength: MIN_SCAN_LENGTH,
      maxMsPerCharacter: 50,
      quietMs: 100,
      endKeys: ['Enter'],
      swallowKeys: false,
      inFields: false,
      onReject: () => {},
      ...settings,
    }),
  /** Ignores scans, for instance while a dialog is open. */
  pause: (): (() => void) => push(null),
  isAttached: () => attached.some(({ settings }) => settings !== null),
}
