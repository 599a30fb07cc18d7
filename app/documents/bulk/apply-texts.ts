/*
 * Writes the texts of a bulk edit into the lines of one row, changing the line objects in place.
 * Each line first gets a device, which selects its text, its period and the queue its number is
 * taken from. Typed text replaces a field, while a found period or number is appended to the item
 * name in parentheses.
 */
import { dayOf } from '@/core/text/days'
import type { OxygenKind } from '@/core/order/insured-share'
import type { InvoiceLine } from '../claim/invoice-lines'
import { numbersOf, type BulkRow } from './bulk-rows'

export type TextField = 'itemName' | 'spec' | 'remark'
/** "period" and "number" come from the claim, for the device of each line. */
export type TextSource = 'typed' | 'period' | 'number'
export interface LineText {
  source: TextSource
  text: string
}
/** Texts for the lines of each device. Missing fields stay unchanged. */
export type LineTexts = Partial<Record<TextField, Record<OxygenKind, LineText>>>

/**
 * A line without a kind in an unsplit row for both devices counts as home.
 */
export const kindOfLine = ({ part, receiptType }: BulkRow, { kind }: InvoiceLine): OxygenKind =>
  kind ?? part ?? (receiptType === '휴대용' ? 'mobile' : 'home')

const DAYS = String.raw`\d{4}-\d{2}-\d{2}\s*~\s*\d{4}-\d{2}-\d{2}`
const PERIOD = new RegExp(String.raw`\s*(\(\s*${DAYS}\s*\)|${DAYS})\s*$`)

const periodOf = ({ claim }: BulkRow, kind: OxygenKind) =>
  [dayOf(claim[`${kind}StartDate`]), dayOf(claim[`${kind}EndDate`])].filter(Boolean).join(' ~ ')

export function applyTexts(row: BulkRow, texts: LineTexts): void {
  const numbers = { home: numbersOf(row, 'home'), mobile: numbersOf(row, 'mobile') }
  for (const line of row.lines) {
    const kind = kindOfLine(row, line)
    // Taken once per line, even if no field uses it, so later lines keep their own number.
    const number = numbers[kind].shift() ?? ''
    for (const field of Object.keys(texts) as TextField[]) {
      const { source, text } = texts[field]![kind]
      const found = source === 'period' ? periodOf(row, kind) : number
      if (source === 'typed') line[field] = text.trim()
      else if (field !== 'itemName') line[field] = found
      else {
        // Replaces a period that was appended before.
        const name = (text.trim() || line.itemName).replace(PERIOD, '')
        // With nothing found, the name stays without empty parentheses.
        line.itemName = found ? `${name} (${found})` : name
      }
    }
  }
}
