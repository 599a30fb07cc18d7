import { focusableIn, isFocusable, isReused, itemInNextRow, rememberRow } from './tab-stops'

export interface FocusMemory {
  element: HTMLElement | null
}
/** The element focused before each open frame. */
const memories = new Set<FocusMemory>()

function focusedElement() {
  const element = document.activeElement as HTMLElement | null
  if (element) rememberRow(element)
  return element
}

export function rememberFocus(): FocusMemory {
  const memory = { element: focusedElement() }
  memories.add(memory)
  return memory
}

/** Restores the focus when a frame closes. Messages opened from the frame then restore it to the same element. */
export function returnFocus(memory: FocusMemory, frame: Element | null) {
  memories.delete(memory)
  for (const other of memories) {
    if (frame?.contains(other.element)) other.element = memory.element
  }
  const at = document.activeElement
  if (at && at !== document.body && !frame?.contains(at)) return
  const { element } = memory
  const isThere = element?.isConnected && element !== document.body && !isReused(element)
  // After a deletion the next row takes the focus. Without a list, the frame or page below does.
  const next = isThere ? element : element && itemInNextRow(element)
  const place = next ?? topFrame(frame) ?? document.querySelector('main')
  ;(place as HTMLElement | null)?.focus({ preventScroll: true })
}

/** Keeps the focus on its record after a table has reused the row for another one. */
export function followRecord() {
  const at = document.activeElement
  if (!at || !isReused(at)) return
  const place = itemInNextRow(at) ?? topFrame() ?? document.querySelector('main')
  ;(place as HTMLElement | null)?.focus({ preventScroll: true })
}

/** Windows of other pages are hidden. */
export const topFrame = (except: Element | null = null) =>
  [...document.querySelectorAll<HTMLElement>('[data-layer]')].findLast(
    (one) => one !== except && one.style.display !== 'none',
  )
const fields =
  'input:not(:disabled, :read-only, [type=hidden]), select:not(:disabled), textarea:not(:disabled, :read-only)'

/** The element marked for the initial focus. */
export const autofocusIn = (opened: Element) =>
  opened.querySelector<HTMLElement>(':is([autofocus], [data-autofocus]):not(:disabled)')

/** Focuses the first field of a loaded form, unless the user is busy elsewhere. */
export function focusForm() {
  const [at, window] = [document.activeElement, topFrame()]
  if (!window || (at !== window && at !== document.body)) return
  ;(autofocusIn(window) ?? window.querySelector<HTMLElement>(fields))?.focus()
}

/** Focuses the first invalid field of the current form; false if there is none. */
export function focusFirstError(): boolean {
  const at = document.activeElement as HTMLInputElement | null
  const fault = (at?.form ?? topFrame() ?? document).querySelector('.invalid, [aria-invalid=true]')
  if (!fault) return false
  const control = isFocusable(fault) ? (fault as HTMLElement) : focusableIn(fault)[0]
  control?.focus()
  fault.scrollIntoView?.({ block: 'nearest' })
  return true
}

/** Remembers the focused element. The returned function focuses it again, if disabling it has removed the focus. */
export function rememberPlace(): () => void {
  const place = focusedElement()
  return () => {
    if (!place?.isConnected) return
    if (document.activeElement === document.body) return place.focus({ preventScroll: true })
    // A result message is already open: it will restore the focus.
    const last = [...memories].at(-1)
    if (last?.element === document.body) last.element = place
  }
}
