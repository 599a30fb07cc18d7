/** Barcode scanners type like a keyboard, only much faster. One detector listens for the whole page. */

// Registers its listener first: it notes what a request follows from, also for scans.
import '../http/operation'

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
  inFields?: boolean
  /** False pauses the listener, for instance while another window covers it. */
  isActive?: () => boolean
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

type TextField = HTMLInputElement | HTMLTextAreaElement
const isTextField = (target: EventTarget | null): target is TextField =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement &&
    !['button', 'checkbox', 'radio', 'submit', 'reset', 'file', 'range', 'color'].includes(target.type))

const isEditable = (target: EventTarget | null) =>
  isTextField(target) ||
  target instanceof HTMLSelectElement ||
  (target instanceof HTMLElement && target.isContentEditable)

/** Longest time between two characters of a scanner. Fast typists need twice as long. */
const MAX_SCANNER_GAP_MS = 50
/** Pause that ends a scan without an end key. */
const QUIET_MS = 100
/** Longest pause within a scan, on a busy machine. */
const MAX_PAUSE_MS = 300
const MIN_SCAN_LENGTH = 6
/** On buttons and rows nobody types, so that short codes are recognised, too. */
const MIN_LENGTH_ON_BUTTONS = 3
/** Amounts have fewer digits than the shortest product code. */
const MIN_LENGTH_IN_AMOUNTS = 8

/** Characters typed without a pause. `quick`: how many of them came at a scanner's speed. */
interface Burst {
  code: string
  quick: number
  target: EventTarget | null
  /** The field's value before. */
  held: string
}
let burst: Burst | null = null
let lastTyped = -Infinity
/** The Enter of the latest scan. */
let scanEnd: KeyboardEvent | undefined

/** Whether a scanner sent this Enter, as the end of a code. */
export const endsScan = (event: KeyboardEvent) => event === scanEnd

/** The typed character. In Hangul mode a scanner's letters arrive as jamo, so they are read from `code`. */
function characterOf({ key, code, shiftKey }: KeyboardEvent): string {
  if (/^[ -~]$/.test(key)) return key
  if (key.length > 1 && key !== 'Process') return ''
  if (code === 'Minus') return '-'
  const [, letter = '', digit = ''] = /^(?:Key([A-Z])|(?:Digit|Numpad)(\d))$/.exec(code) ?? []
  return digit || (shiftKey ? letter : letter.toLowerCase())
}

/** "Process" is a key of an input method. */
const isCharacter = ({ key, code }: KeyboardEvent) =>
  key.length === 1 || (key === 'Process' && code !== 'Enter')

/** Also inside a shadow root, whose host is the event's own target here. */
const targetOf = (event: Event) => event.composedPath()[0]

/** Follows the typed characters and recognises the Enter of a scan. */
function followTyping(event: KeyboardEvent): Burst | null {
  const { key, timeStamp } = event
  const target = targetOf(event)
  const pause = timeStamp - lastTyped
  if (isCharacter(event)) {
    lastTyped = timeStamp
    if (!burst || pause > MAX_PAUSE_MS) burst = { code: '', quick: 0, target: null, held: '' }
    else if (pause <= MAX_SCANNER_GAP_MS && !event.repeat) burst.quick++
    // A window may open within a scan.
    if (burst.target !== target) Object.assign(burst, { target, held: (target as TextField).value })
    burst.code += characterOf(event)
    return null
  }
  // During Hangul composition the first Enter only ends the syllable.
  if (key !== 'Enter' || event.isComposing) return null
  const scan = burst
  burst = null
  if (!scan || pause > MAX_PAUSE_MS || !isScan(scan)) return null
  scanEnd = event
  return scan
}

function isScan({ code, quick, target }: Burst) {
  const length = isEditable(target) ? MIN_SCAN_LENGTH : MIN_LENGTH_ON_BUTTONS
  // A busy page may delay some keys.
  return code.length >= length && quick >= 0.7 * (code.length - 1)
}

let isEnterWithheld = false
function withhold(event: KeyboardEvent) {
  event.preventDefault()
  event.stopImmediatePropagation()
  isEnterWithheld = event.key === 'Enter'
}
/** Fields that wait for the end of a Hangul syllable take Enter when it is released. */
function onKeyup(event: KeyboardEvent) {
  if (event.key === 'Enter' && isEnterWithheld) event.stopImmediatePropagation()
}

function write(field: TextField | HTMLSelectElement, text: string) {
  if (field.value === text) return
  field.value = text
  field.dispatchEvent(new Event(isTextField(field) ? 'input' : 'change', { bubbles: true }))
}

/** The list in which characters are typed. `known`: its value as far as the page knows. */
let typing: { list: HTMLSelectElement; known: string; chosen: string } | null = null

/**
 * The browser selects an option at the first character. Some lists save or load on each change, so the page learns of it
 * only once it is no scan.
 */
function onListChange(event: Event) {
  if (!typing || event.target !== typing.list) return
  typing.chosen = typing.list.value
  event.stopImmediatePropagation()
}

function endTyping() {
  if (!typing) return
  const { list, known, chosen } = typing
  typing = null
  list.value = known
  write(list, burst && isScan(burst) ? burst.held : chosen)
}

/** Only the last entry is active; null settings pause scanning. Removing it activates the one before. */
const attached: { settings: Required<ScannerSettings> | null }[] = []
function activeSettings() {
  const settings = attached.at(-1)?.settings
  return settings?.isActive() ? settings : null
}
let fieldTimer: ReturnType<typeof setTimeout> | undefined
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

/** Collects keys for the listener while no field has the focus. */
function collect(event: KeyboardEvent, settings: Required<ScannerSettings>) {
  const ends = settings.endKeys.includes(event.key)
  const character = ends ? '' : characterOf(event)
  // Enter and the space bar press the focused button, unless a scan is in progress.
  if (!run && (ends || character === ' ')) return
  if (!ends && !character) return
  if (settings.swallowKeys) withhold(event)
  if (ends) return finish()
  lastAt = event.timeStamp
  if (!run) startedAt = lastAt
  run += character
  clearTimeout(timer)
  timer = setTimeout(finish, settings.quietMs)
}

/**
 * A scan replaces the text of search boxes and barcode fields, and is added to that of other text fields. It changes no
 * amount and no list, and presses nothing.
 */
function onKeydown(event: KeyboardEvent) {
  isEnterWithheld = false
  if (event.ctrlKey || event.altKey || event.metaKey) return
  const field = targetOf(event) as TextField | HTMLSelectElement
  if (field !== typing?.list || !isCharacter(event)) endTyping()
  const scan = followTyping(event)
  const settings = activeSettings()
  if (!isEditable(field)) {
    if (settings) collect(event, settings)
    const continuesScan = isCharacter(event) && burst?.quick && burst.code.trim()
    if (scan || continuesScan) withhold(event)
    return
  }
  if (field.isContentEditable) return
  const takesScans = field.closest('[data-takes-scans]')
  const isReplaced = takesScans || field.role === 'searchbox'
  clearTimeout(fieldTimer)
  if (field instanceof HTMLSelectElement && isCharacter(event)) {
    typing ??= { list: field, known: field.value, chosen: field.value }
    fieldTimer = setTimeout(endTyping, QUIET_MS)
    return
  }
  // Some scanners send no Enter.
  if (burst && isReplaced && isScan(burst)) fieldTimer = setTimeout(write, QUIET_MS, field, burst.code)
  if (!scan) return
  const isHeard = settings?.inFields && !takesScans && scan.code.length >= settings.minLength
  const isAmount = field.closest('[data-amount]') && scan.code.length >= MIN_LENGTH_IN_AMOUNTS
  if (isHeard || isAmount || field instanceof HTMLSelectElement) {
    withhold(event)
    write(field, scan.held)
    if (isHeard) settings.onScan(scan.code)
  } else if (isReplaced) write(field, scan.code)
}
if (typeof document !== 'undefined') {
  addEventListener('keydown', onKeydown, true)
  addEventListener('keyup', onKeyup, true)
  addEventListener('change', onListChange, true)
}

function push(settings: Required<ScannerSettings> | null): () => void {
  const entry = { settings }
  attached.push(entry)
  run = ''
  return () => {
    const index = attached.indexOf(entry)
    if (index < 0) return
    attached.splice(index, 1)
    run = ''
  }
}

/** `attach` and `pause` return a function that undoes them; calling it twice is safe. */
export const barcodeScannerDetector = {
  attach: (settings: ScannerSettings): (() => void) =>
    push({
      minLength: MIN_SCAN_LENGTH,
      maxMsPerCharacter: 50,
      quietMs: QUIET_MS,
      endKeys: ['Enter'],
      swallowKeys: false,
      inFields: false,
      isActive: () => true,
      onReject: () => {},
      ...settings,
    }),
  /** Ignores scans, for instance while a dialog is open. */
  pause: (): (() => void) => push(null),
}
