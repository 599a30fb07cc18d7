import type { Frame, Locator } from 'playwright-core'
import { press } from './fields'
import { TIMEOUTS } from './until'

/** The portal keeps rows in its lists that it does not show; they are never read or used. */
export const visibleRows = (scope: Frame, body: string): Locator =>
  scope.locator(`${body} tr:not(.w2grid_hidedRow)`).filter({ visible: true })

const inColumn = (column: string) => `[col_id="${column}"], [data-col_id="${column}"], td[id$="_${column}"]`

/** The cell of a row in the column that the portal's data calls so. */
export const cellOf = (row: Locator, column: string): Locator => row.locator(inColumn(column)).first()

/** What the rows show in that column. */
export const columnTexts = (rows: Locator, column: string): Promise<string[]> =>
  rows.evaluateAll(
    (all, selector) => all.map((row) => row.querySelector<HTMLElement>(selector)?.innerText ?? ''),
    inColumn(column),
  )

/** Matches the characters with any separators between them that the portal may show. */
const inAnyDress = (value: string | number) => {
  const characters = [...String(value).replace(/[-,\s]/g, '')]
  const escaped = characters.map((one) => one.replace(/[^\p{L}\p{N}]/u, '\\$&'))
  return new RegExp(`^\\s*${escaped.join('[-,\\s]*')}\\s*$`)
}

/** The visible rows in which each of these values fills a cell. */
export const rowsWith = (frame: Frame, body: string, values: (string | number)[]): Locator =>
  values.reduce(
    (rows, value) => rows.filter({ has: frame.locator('td', { hasText: inAnyDress(value) }) }),
    visibleRows(frame, body),
  )

/** Clicks a cell and types into the editor that opens over it; `leaveWith` is the key that takes the value over. */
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
