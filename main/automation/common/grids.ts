import type { Frame, Locator } from 'playwright-core'
import { press } from './fields'
import { TIMEOUTS } from './until'

/** Skips the hidden rows that the portal keeps in its lists. */
export const visibleRows = (scope: Frame, body: string): Locator =>
  scope.locator(`${body} tr:not(.w2grid_hidedRow)`).filter({ visible: true })

const inColumn = (column: string) => `[col_id="${column}"], [data-col_id="${column}"], td[id$="_${column}"]`

/** `column` is the column's name in the portal's data. */
export const cellOf = (row: Locator, column: string): Locator => row.locator(inColumn(column)).first()

export const columnTexts = (rows: Locator, column: string): Promise<string[]> =>
  rows.evaluateAll(
    (all, selector) => all.map((row) => row.querySelector<HTMLElement>(selector)?.innerText ?? ''),
    inColumn(column),
  )

/** Matches a value with or without separators: 10002007 matches "10002-007". */
const ignoringSeparators = (value: string | number) => {
  const characters = [...String(value).replace(/[-,\s]/g, '')]
  const escaped = characters.map((one) => one.replace(/[^\p{L}\p{N}]/u, '\\$&'))
  return new RegExp(`^\\s*${escaped.join('[-,\\s]*')}\\s*$`)
}

/** The visible rows that have a cell for each of these values. */
export const rowsWith = (frame: Frame, body: string, values: (string | number)[]): Locator =>
  values.reduce(
    (rows, value) => rows.filter({ has: frame.locator('td', { hasText: ignoringSeparators(value) }) }),
    visibleRows(frame, body),
  )

/** Clicks a cell and types into the editor that opens over it. The key `leaveWith` applies the value. */
export async function typeIntoCell(
  frame: Frame,
  cell: Locator,
  value: string,
  { editorId, leaveWith = 'Enter' }: { editorId?: string; leaveWith?: 'Enter' | 'Tab' } = {},
) {
  await press(cell, { timeout: TIMEOUTS.LONG })
  const editor = frame.locator(editorId ? `[id="${editorId}"]` : 'input:focus').first()
  const opened = await editor
    .waitFor({ state: 'visible', timeout: editorId ? TIMEOUTS.LONG : TIMEOUTS.MEDIUM })
    .then(
      () => true,
      () => false,
    )
  const field = opened || editorId ? editor : cell.locator('input').first()
  await field.fill(value, { timeout: TIMEOUTS.LONG })
  await field.press(leaveWith, { timeout: TIMEOUTS.LONG })
}
