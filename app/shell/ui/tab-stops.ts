const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled):not([type="hidden"]), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"])'

/** Browsers skip the other radio buttons of a group once one is checked. */
const isSkippedRadio = (element: HTMLElement) =>
  element instanceof HTMLInputElement &&
  element.type === 'radio' &&
  !element.checked &&
  !!(element.form ?? document).querySelector(`[type=radio][name="${CSS.escape(element.name)}"]:checked`)

export const isFocusable = (element: Element) => element.matches(FOCUSABLE)

export function focusableIn(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) =>
      element.tabIndex >= 0 &&
      element.getClientRects().length > 0 &&
      // Other pages of a paper keep their place.
      getComputedStyle(element).visibility !== 'hidden' &&
      !isSkippedRadio(element),
  )
}

/** The frame around an element, or the body. */
export const frameOf = (element: Element): Element => element.closest('[data-layer]') ?? document.body

const ITEM = ':is(button, a, tr, [role=button], [type=checkbox]):not([data-typed] *)'

/**
 * Buttons, links, checkboxes and table rows inside `data-arrows` share one tab stop, and arrow keys move between them.
 * Up and Down also lead from any button to the previous or next group. Fields and editable cells keep their own tab
 * stops.
 */
const groupOf = (element: Element) => (element.matches(ITEM) ? element.closest('[data-arrows]') : null)

const rows = new WeakMap<Element, { row: HTMLElement; list: Element; index: number; key?: string }>()

/** For `itemInNextRow`, while the item still belongs to its record. */
export function rememberRow(item: Element) {
  const row = item.matches(ITEM) && item.closest<HTMLElement>('tr, li')
  const list = row && row.parentElement
  if (list) rows.set(item, { row, list, index: [...list.children].indexOf(row), key: row.dataset.row })
}

/** Whether a table has reused the item's row for another record. Enter would then act on the wrong one. */
export function isReused(item: Element): boolean {
  const known = rows.get(item)
  return known !== undefined && known.row.dataset.row !== known.key
}

/**
 * Where to continue after the row of an item is deleted or shows another record: at the first item of the record's new row, or of the
 * next row, where a repeated Enter deletes nothing. A button that merely replaced the pressed one must not get the focus, because a
 * scan ends with Enter.
 */
export function itemInNextRow(item: Element): HTMLElement | undefined {
  const { row, list, index, key } = rows.get(item) ?? {}
  if (!list?.isConnected || (row!.isConnected && !isReused(item))) return
  const now = [...list.children] as HTMLElement[]
  const next = (key && now.find(({ dataset }) => dataset.row === key)) || (now[index!] ?? now.at(-1))
  return focusableIn(list).find((one) => next?.contains(one) && one.matches(ITEM))
}

/** The item of each group that had the focus last. */
const lastFocused = new WeakMap<Element, HTMLElement>()

/** The tab stops of a container, each with its elements. A field between two buttons of a group separates them. */
function tabStopsIn(container: Element): HTMLElement[][] {
  const stops: HTMLElement[][] = []
  let previous: Element | null = null
  for (const element of focusableIn(container)) {
    const group = groupOf(element)
    if (group && group === previous) stops.at(-1)!.push(element)
    else stops.push([element])
    previous = group
  }
  return stops
}

const CHOSEN = '[aria-selected=true], [aria-current]:not([aria-current=false]), [aria-pressed=true]'

function entryOf(stop: HTMLElement[]) {
  const last = lastFocused.get(groupOf(stop[0]) ?? stop[0])
  return last && stop.includes(last) ? last : (stop.find((one) => one.matches(CHOSEN)) ?? stop[0])
}

function enter(stop: HTMLElement[]) {
  const element = entryOf(stop)
  element.focus()
  if (element instanceof HTMLInputElement) element.select()
}

/** Keeps the Tab key inside a container. */
export function trapTab(event: KeyboardEvent, container: HTMLElement) {
  if (event.defaultPrevented) return
  const stops = tabStopsIn(container)
  if (!stops.length) return event.preventDefault()
  const [first, last] = [stops[0], stops.at(-1)!]
  const at = document.activeElement as HTMLElement
  if (event.shiftKey ? first.includes(at) || at === container : last.includes(at)) {
    event.preventDefault()
    enter(event.shiftKey ? last : first)
  }
}

/** Moves the focus as the Tab key would. */
export function focusNextField(field: HTMLElement, back: boolean) {
  const stops = tabStopsIn(frameOf(field))
  const at = stops.findIndex((stop) => stop.includes(field))
  const next = stops.at((at + (back ? -1 : 1)) % stops.length)
  if (next) enter(next)
}

/** Leaves a group, or enters the next one. Between two fields the browser moves the focus. */
function onTab(event: KeyboardEvent) {
  const from = document.activeElement as HTMLElement
  // The browser moves the focus between the fields of a shadow root.
  if (from.shadowRoot) return
  const stops = tabStopsIn(frameOf(from))
  const at = stops.findIndex((stop) => stop.includes(from))
  if (at < 0) return
  const next = stops[at + (event.shiftKey ? -1 : 1)]
  if (next && (next.length > 1 || stops[at].length > 1)) {
    event.preventDefault()
    enter(next)
  } else if (!next) {
    // The browser continues from the end of the group: after the last stop of the page it wraps around.
    stops[at].at(event.shiftKey ? 0 : -1)!.focus({ preventScroll: true })
    const group = groupOf(from)
    if (group) lastFocused.set(group, from)
  }
}

const centre = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** The closest of the items above (`step` -1) or below (1). */
function closestInLine(from: HTMLElement, items: readonly HTMLElement[], step: number) {
  const { x, y } = centre(from)
  const half = from.offsetHeight / 2
  const ahead = items
    .map((item) => ({ item, at: centre(item) }))
    .map(({ item, at }) => ({ item, far: (at.y - y) * step, aside: Math.abs(at.x - x) }))
    .filter(({ far }) => far > half)
  const line = Math.min(...ahead.map(({ far }) => far)) + half
  return ahead.filter(({ far }) => far <= line).sort((a, b) => a.aside - b.aside)[0]?.item
}

/** Where the previous (`step` -1) or next (1) group is entered. */
function neighbourGroup(from: HTMLElement, step: number) {
  const stops = tabStopsIn(frameOf(from))
  const at = stops.findIndex((stop) => stop.includes(from))
  const ahead = step < 0 ? stops.slice(0, at).reverse() : stops.slice(at + 1)
  const stop = ahead.find(([first]) => ![null, groupOf(from)].includes(groupOf(first)))
  return stop && entryOf(stop)
}

function onArrow(event: KeyboardEvent) {
  const from = event.target as HTMLElement
  if (!from.matches(ITEM)) return
  const group = groupOf(from)
  const items = group ? focusableIn(group).filter((item) => groupOf(item) === group) : []
  const step = event.key === 'ArrowRight' || event.key === 'ArrowDown' ? 1 : -1
  let next: HTMLElement | undefined
  if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
    const alike = items.filter((item) => item.matches('tr') === from.matches('tr'))
    next = closestInLine(from, alike, step) ?? neighbourGroup(from, step)
  } else {
    const line = items.filter((item) => item.closest('tr') === from.closest('tr'))
    next = line.at((line.indexOf(from) + step) % line.length)
  }
  if (!next) return
  event.preventDefault()
  next.focus()
}

function onFocus({ target }: FocusEvent) {
  rememberRow(target as Element)
  const group = groupOf(target as Element)
  if (group) lastFocused.set(group, target as HTMLElement)
}

/** A pressed button may remove itself or its row. The next row or else the frame then takes the focus. */
function onFocusOut({ target, relatedTarget }: FocusEvent) {
  if (relatedTarget) return
  const element = target as HTMLElement
  const frame = element.closest<HTMLElement>('[data-layer]')
  rememberRow(element)
  setTimeout(() => {
    if (element.isConnected || document.activeElement !== document.body) return
    ;(itemInNextRow(element) ?? frame)?.focus({ preventScroll: true })
  })
}

function onKeydown(event: KeyboardEvent) {
  if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.isComposing) return
  if (event.key === 'Tab') onTab(event)
  else if (event.key.startsWith('Arrow')) onArrow(event)
}

if (typeof document !== 'undefined') {
  document.addEventListener('focusin', onFocus)
  document.addEventListener('focusout', onFocusOut)
  document.addEventListener('keydown', onKeydown)
}
