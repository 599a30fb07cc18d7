import { searchOf } from './list-keys'

interface RowActions<Row> {
  open: (row: Row, event: MouseEvent | KeyboardEvent) => void
  /** Ticks or unticks a row; false if it has no checkbox. */
  tick: (row: Row) => boolean
  /** Rows above the first rendered one exist. */
  hasMoreAbove: () => boolean
  /** Focuses the row that many rows further down, or the last one in that direction. */
  jump: (row: Row, by: number) => void
}

const JUMPS: Partial<Record<string, number>> = { PageUp: -10, PageDown: 10, Home: -Infinity, End: Infinity }

const CONTROLS = 'button, a, input, select, textarea, label, [data-own-click]'

/** Clicks and keys on the rows of a table. */
export function useRowInput<Row>({ open, tick, hasMoreAbove, jump }: RowActions<Row>) {
  /** Controls in a row do not open it; a double click opens it once. */
  function onRowPress(row: Row, event: MouseEvent) {
    if (event.detail > 1) return
    // The original path of the event: the pressed element may have been replaced by now.
    const path = event.composedPath()
    const within = path.slice(0, path.indexOf(event.currentTarget!))
    if (within.some((one) => one instanceof Element && one.matches(CONTROLS))) return
    if (!getSelection()?.toString()) open(row, event)
  }

  /**
   * Up, Down, Page Up, Page Down, Home and End move between the rows, Up from the first one to the search box; Enter
   * opens, the space bar ticks.
   */
  function onRowKey(row: Row, event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return
    const at = event.currentTarget as HTMLElement
    const rows = [...at.closest('table')!.querySelectorAll<HTMLElement>(':scope > tbody > tr[tabindex]')]
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const next = rows.indexOf(at) + step!
    if (step) (next < 0 && !hasMoreAbove() ? searchOf(at) : rows[next])?.focus()
    else if (JUMPS[event.key]) jump(row, JUMPS[event.key]!)
    else if (event.key === 'Enter') open(row, event)
    else if (event.key !== ' ' || !tick(row)) return
    event.preventDefault()
  }

  return { onRowPress, onRowKey }
}
