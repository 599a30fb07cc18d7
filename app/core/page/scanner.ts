/**
 * A barcode scanner types like a keyboard, only much faster, and ends with Enter or Tab. A scan presses nothing. It replaces the text
 * of a search box or of a field marked `data-takes-scans`; otherwise the page or window on top can take it.
 */

// Registers its listener first: it notes what a request follows from, also for scans.
import { currentOperation, type Operation } from '../http/operation'
import { nextTick, onActivated, onBeforeUnmount, onDeactivated, onMounted } from 'vue'
import { dialogRequests } from '../dialogs/dialog'
import { openFrames, type Layer } from '../dialogs/layers'

interface Listener {
  /** Undefined for a page, null while it is being opened. */
  window: Layer | undefined | null
  onScan: (code: string) => unknown
  accepts: (code: string) => boolean
}
const listeners = new Set<Listener>()

/**
 * Passes scans to the calling page or window while it is on top, and removes them from the focused field. Codes that `accepts`
 * refuses stay there.
 */
export function takeScans(onScan: Listener['onScan'], accepts: Listener['accepts'] = () => true) {
  const listener: Listener = { window: null, onScan, accepts }
  const start = () => void listeners.add(listener)
  const stop = () => void listeners.delete(listener)
  onMounted(async () => {
    start()
    // The windows of the previous page are still open.
    await nextTick()
    listener.window = openFrames().findLast(({ kind }) => kind === 'frame')
  })
  onActivated(start)
  onDeactivated(stop)
  onBeforeUnmount(stop)
}

const scans = new WeakSet<Operation>()

/** A message that a scan has opened covers nothing: the next article may be scanned under it. */
function topWindow(): Layer | undefined {
  const last = dialogRequests.findLastIndex(({ operation }) => !operation || !scans.has(operation))
  return openFrames().at(last - dialogRequests.length)
}

type TextField = HTMLInputElement | HTMLTextAreaElement
type Field = TextField | HTMLSelectElement
const isField = (target: Element): target is Field =>
  target.matches('select, :is(input, textarea, [inputmode]):read-write')
const isEditable = (target: Element) => target.matches('select, :read-write')
/** Numbers on a sheet are editable elements. */
const textOf = (field: Field) => field.value ?? field.textContent
/** Numbers and dates are no texts. */
const isText = (field: Field) =>
  field.matches(':not(select, [type=tel], [inputmode=numeric], [inputmode=decimal])')

/** Longest time between two characters of a scanner. Fast typists need twice as long. */
const SCANNER_GAP_MS = 50
/** Ends a burst of keys, also without Enter. */
const PAUSE_MS = 100
const MIN_LENGTH = 6
/** On buttons and rows nobody types, so that short codes press nothing, either. */
const MIN_LENGTH_ON_BUTTONS = 3

/** Characters typed without a pause. */
interface Burst {
  characters: string[]
  /** How many of them came at a scanner's speed. */
  quick: number
  /** Where it began. A window may open within a scan. */
  target: Element
  /** The fields before it. */
  held: Map<Field, { value: string; start: number | null; end: number | null }>
  /** Called if it is no scan. */
  typed?: () => void
}
let burst: Burst | undefined
let lastTyped = -Infinity
/** The key that ends a Hangul syllable arrives twice, first as "Process". */
let processed = ''
let timer: ReturnType<typeof setTimeout> | undefined

/** A busy page may delay some keys. */
const isScan = ({ characters, quick, target }: Burst) =>
  characters.length >= (isEditable(target) ? MIN_LENGTH : MIN_LENGTH_ON_BUTTONS) &&
  quick >= 0.7 * (characters.length - 1)

/** Runs `act` once the current keys are known to be typed by hand, for lists that choose by their first letter. */
export function unlessScanned(act: () => void) {
  if (burst) burst.typed = act
  else act()
}

/** The typed character. In Hangul mode a scanner's letters arrive as jamo, so they are read from `code`. */
function characterOf({ key, code, shiftKey }: KeyboardEvent): string {
  if (/^[ -~]$/.test(key)) return key
  if (key.length > 1 && key !== 'Process') return ''
  if (code === 'Minus') return '-'
  const [, letter = '', digit = ''] = /^(?:Key([A-Z])|(?:Digit|Numpad)(\d))$/.exec(code) ?? []
  return digit || (shiftKey ? letter : letter.toLowerCase())
}

function follow({ key, code, repeat, timeStamp }: KeyboardEvent, character: string, target: Element) {
  const gap = timeStamp - lastTyped
  lastTyped = timeStamp
  if (gap > PAUSE_MS) endBurst()
  burst ??= { characters: [], quick: 0, target, held: new Map() }
  if (isField(target) && !burst.held.has(target)) {
    const { selectionStart: start = null, selectionEnd: end = null } = target as TextField
    burst.held.set(target, { value: textOf(target), start, end })
  }
  if (code && processed === code && key !== 'Process') burst.characters.pop()
  else if (burst.characters.length && gap <= SCANNER_GAP_MS && !repeat) burst.quick++
  processed = key === 'Process' ? code : ''
  burst.characters.push(character)
  clearTimeout(timer)
  timer = setTimeout(onPause, PAUSE_MS)
}

/** Some scanners send no Enter. */
function onPause() {
  if (!burst || !isScan(burst)) return endBurst()
  const enter = { key: 'Enter', bubbles: true, cancelable: true, composed: true }
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', enter))
}

function endBurst() {
  const typed = burst?.typed
  burst = undefined
  typed?.()
}

function write(field: Field, value: string) {
  if (textOf(field) === value) return
  if ('value' in field) field.value = value
  else (field as Element).textContent = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/** Returns false if the Enter of the scan keeps its effect: it starts a search, or moves to the next row of a column. */
function take({ characters, target, held }: Burst): boolean {
  const code = characters.join('')
  const isSearch = target.matches('[role=searchbox]')
  const isTaken = isSearch || target.closest('[data-takes-scans]') !== null
  const window = topWindow()
  const listener =
    isTaken || code.length < MIN_LENGTH
      ? undefined
      : [...listeners].findLast((one) => one.window === window && one.accepts(code))
  for (const [field, { value, start, end }] of held) {
    if (isTaken && field === target) write(field, code)
    else if (listener || !isText(field)) {
      write(field, value)
      if (start !== null) (field as TextField).setSelectionRange(start, end)
    }
  }
  const operation = currentOperation()
  if (operation) scans.add(operation)
  listener?.onScan(code)
  return !isSearch && (listener !== undefined || !target.closest('td[data-typed]'))
}

let isEnterWithheld = false
function withhold(event: KeyboardEvent) {
  event.preventDefault()
  event.stopImmediatePropagation()
  isEnterWithheld = event.key === 'Enter'
}

function onKeydown(event: KeyboardEvent) {
  isEnterWithheld = false
  // Also inside a shadow root, whose host is the event's own target here.
  const target = event.composedPath()[0]
  const isModified = event.ctrlKey || event.altKey || event.metaKey || /^(Shift|CapsLock)$/.test(event.key)
  if (isModified || !(target instanceof Element) || target.matches('[type=password]')) return
  const character = characterOf(event)
  if (character) {
    follow(event, character, target)
    if (burst!.quick && !isEditable(target)) withhold(event)
    return
  }
  // During Hangul composition the first Enter only ends the syllable.
  if (event.key === 'Process' || event.isComposing) return
  const scan = /^(Enter|Tab)$/.test(event.key) && burst && isScan(burst) ? burst : undefined
  if (scan) scan.typed = undefined
  endBurst()
  if (scan && (take(scan) || scan.target !== target) && event.key === 'Enter') withhold(event)
}

/** Fields that wait for the end of a Hangul syllable take Enter when it is released. */
function onKeyup(event: KeyboardEvent) {
  if (event.key === 'Enter' && isEnterWithheld) event.stopImmediatePropagation()
}

/** The browser selects an option at the first character. Some lists save or load on each change. */
function onListChange(event: Event) {
  const list = event.target as HTMLSelectElement
  if (!list.matches('select') || !burst?.held.has(list)) return
  event.stopImmediatePropagation()
  burst.typed = () => list.dispatchEvent(new Event('change', { bubbles: true }))
}

if (typeof document !== 'undefined') {
  addEventListener('keydown', onKeydown, true)
  addEventListener('keyup', onKeyup, true)
  addEventListener('change', onListChange, true)
}
