import { nextTick } from 'vue'
import { frameOf } from './tab-stops'

/** The closest match around an element, within its frame and not beyond the closest match of `bound`. */
function nearest(element: Element, wanted: string, bound = wanted): HTMLElement | null {
  const frame = frameOf(element)
  let around = element.parentElement
  while (around && around !== frame && !around.querySelector(bound)) around = around.parentElement
  return around && around.querySelector<HTMLElement>(wanted)
}

/** The search box whose list is loading. Enter pressed meanwhile applies to the first result. */
let waiting: { search: Element; isPressed: boolean } | null = null

/** A clickable row, or else the first control. */
const FIRST = 'tbody :is(tr[tabindex], button, input)'

/** Moves the focus from a search box to the first row of its list, once loaded. */
export async function enterList(event: KeyboardEvent) {
  const search = event.target as HTMLElement
  if (waiting?.search === search) return
  const mine = (waiting = { search, isPressed: false })
  await nextTick()
  // An empty list keeps the focus in its search box, even if there is another list beside it.
  const table = nearest(search, `table:has(${FIRST}), table[aria-busy=true]`, 'table')
  while (table?.isConnected && table.ariaBusy === 'true') await new Promise(requestAnimationFrame)
  if (waiting === mine) waiting = null
  if (!table || event.defaultPrevented || document.activeElement !== search) return
  const first = table.querySelector<HTMLElement>(FIRST)
  first?.focus()
  if (mine.isPressed) first?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
}

/** Defers an Enter pressed after Down until the list has loaded; false if none is loading. */
export function deferEnter(search: Element): boolean {
  if (waiting?.search !== search) return false
  return (waiting.isPressed = true)
}

/** The search box of a row's list. */
export const searchOf = (row: Element) => nearest(row, '[role=searchbox]')
