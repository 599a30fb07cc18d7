import { nextTick } from 'vue'
import { frameOf } from './focus'

/** What belongs to an element: the nearest around it, within its window. */
function nearest(element: Element, wanted: string): HTMLElement | null {
  const frame = frameOf(element)
  for (let around = element.parentElement; around; around = around.parentElement) {
    const found = around.querySelector<HTMLElement>(wanted)
    if (found || around === frame) return found
  }
  return null
}

/** The list is being asked: what was pressed meanwhile is meant for its answer. */
let waiting: { search: Element; isPressed: boolean } | null = null

/** A row that opens, or the first thing in rows that do not. */
const FIRST = 'tbody :is(tr[tabindex], button, input)'

/** Down leads from a search box to the first row of its list, once that answers. */
export async function enterList(event: KeyboardEvent) {
  const search = event.target as HTMLElement
  if (waiting?.search === search) return
  const mine = (waiting = { search, isPressed: false })
  await nextTick()
  const table = nearest(search, `table:has(${FIRST}), table[aria-busy=true]`)
  while (table?.isConnected && table.ariaBusy === 'true') await new Promise(requestAnimationFrame)
  if (waiting === mine) waiting = null
  if (!table || event.defaultPrevented || document.activeElement !== search) return
  const first = table.querySelector<HTMLElement>(FIRST)
  first?.focus()
  if (mine.isPressed) first?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
}

/** Enter after Down, before the list has answered, is for its first row. Whether it was. */
export function pressFirst(search: Element): boolean {
  if (waiting?.search !== search) return false
  return (waiting.isPressed = true)
}

/** From the first row up. */
export const searchOf = (row: Element) => nearest(row, '[role=searchbox]')
