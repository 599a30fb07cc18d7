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

/** Leads to where the Tab key would lead. */
export function goOnFrom(field: HTMLElement, back: boolean) {
  const elements = focusableIn(frameOf(field))
  const next = elements.at((elements.indexOf(field) + (back ? -1 : 1)) % elements.length)
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

/** The window that something stands in; the whole page where it is in none. */
export const frameOf = (element: Element): Element => element.closest('[data-layer]') ?? document.body

export interface FocusMemory {
  element: HTMLElement | null
}
/** What had the focus before each of the open frames. */
const memories = new Set<FocusMemory>()

export function rememberFocus(): FocusMemory {
  const memory = { element: document.activeElement as HTMLElement | null }
  memories.add(memory)
  return memory
}

/** For a frame that closes. A message that outlives it will give the focus to where the frame had it from. */
export function giveFocusBack(memory: FocusMemory, frame: Element | null) {
  memories.delete(memory)
  for (const other of memories) {
    if (frame?.contains(other.element)) other.element = memory.element
  }
  const at = document.activeElement
  if (at && at !== document.body && !frame?.contains(at)) return
  const { element } = memory
  // What had it may be gone, as a deleted row is: the keyboard goes on in what comes to light.
  const isThere = element?.isConnected && element !== document.body
  const place = isThere ? element : (topFrame(frame) ?? document.querySelector('main'))
  ;(place as HTMLElement | null)?.focus({ preventScroll: true })
}

const topFrame = (except: Element | null = null) =>
  [...document.querySelectorAll('[data-layer]')].findLast((one) => one !== except)
const fields =
  'input:not(:disabled, :read-only, [type=hidden]), select:not(:disabled), textarea:not(:disabled, :read-only)'

/** The field or button that wants the cursor when its window or page opens. */
export const startIn = (opened: Element) =>
  opened.querySelector<HTMLElement>(':is([autofocus], [data-autofocus]):not(:disabled)')

/** Where a form begins, once it is there to type into. Whoever is at work elsewhere stays there. */
export function enterForm() {
  const [at, window] = [document.activeElement, topFrame()]
  if (!window || (at !== window && at !== document.body)) return
  ;(startIn(window) ?? window.querySelector<HTMLElement>(fields))?.focus()
}

/** Leads to the first field that is marked as faulty, in the form at hand; false when there is none. */
export function focusFault(): boolean {
  const at = document.activeElement as HTMLInputElement | null
  const fault = (at?.form ?? topFrame() ?? document).querySelector('.invalid, [aria-invalid=true]')
  if (!fault) return false
  const control = fault.matches(focusable) ? (fault as HTMLElement) : focusableIn(fault)[0]
  control?.focus()
  fault.scrollIntoView?.({ block: 'nearest' })
  return true
}

/** What is disabled while something runs loses the focus: the answer gives it back. */
export function rememberPlace(): () => void {
  const place = document.activeElement as HTMLElement | null
  return () => {
    if (!place?.isConnected) return
    if (document.activeElement === document.body) return place.focus({ preventScroll: true })
    // The message that tells how it went has opened already.
    const last = [...memories].at(-1)
    if (last?.element === document.body) last.element = place
  }
}
