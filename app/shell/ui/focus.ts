const focusable =
  'a[href], button:not(:disabled), input:not(:disabled):not([type="hidden"]), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"]), [contenteditable="true"]'

export function focusableIn(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0,
  )
}

/** Keeps the Tab key inside a container. */
export function trapTab(event: KeyboardEvent, container: HTMLElement) {
  if (event.defaultPrevented) return
  const elements = focusableIn(container)
  const first = elements[0]
  const last = elements[elements.length - 1]
  if (!first) return event.preventDefault()
  const at = document.activeElement
  if (event.shiftKey ? at === first || at === container : at === last) {
    event.preventDefault()
    ;(event.shiftKey ? last : first).focus()
  }
}

/** Moves the focus as the Tab key would. */
export function focusNextField(field: HTMLElement, back: boolean) {
  const elements = focusableIn(frameOf(field))
  const next = elements.at((elements.indexOf(field) + (back ? -1 : 1)) % elements.length)
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

/** The frame around an element, or the body. */
export const frameOf = (element: Element): Element => element.closest('[data-layer]') ?? document.body

export interface FocusMemory {
  element: HTMLElement | null
}
/** The element focused before each open frame. */
const memories = new Set<FocusMemory>()

export function rememberFocus(): FocusMemory {
  const memory = { element: document.activeElement as HTMLElement | null }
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
  // The element may be gone, like a deleted row: the frame or page below then takes the focus.
  const isThere = element?.isConnected && element !== document.body
  const place = isThere ? element : (topFrame(frame) ?? document.querySelector('main'))
  ;(place as HTMLElement | null)?.focus({ preventScroll: true })
}

const topFrame = (except: Element | null = null) =>
  [...document.querySelectorAll('[data-layer]')].findLast((one) => one !== except)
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
  const control = fault.matches(focusable) ? (fault as HTMLElement) : focusableIn(fault)[0]
  control?.focus()
  fault.scrollIntoView?.({ block: 'nearest' })
  return true
}

/** Remembers the focus, which is lost when the element is disabled. The returned function restores it. */
export function rememberPlace(): () => void {
  const place = document.activeElement as HTMLElement | null
  return () => {
    if (!place?.isConnected) return
    if (document.activeElement === document.body) return place.focus({ preventScroll: true })
    // A result message is already open: it will restore the focus.
    const last = [...memories].at(-1)
    if (last?.element === document.body) last.element = place
  }
}
