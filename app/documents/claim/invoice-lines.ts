/*
 * Works out the lines of a tax invoice and the amounts of a cash receipt from `ClaimFacts`.
 * `createInvoiceLines` prices, names and dates each claimed line, and `createLine` splits its
 * price into supply and tax. `receiptAmounts` calculates the patient's side separately. The
 * editing functions change lines in place: `computeAmounts` goes from quantity and unit cost to
 * the amounts, `enterSum` from an entered sum back to the unit costs, and `applyTaxType` splits
 * the present total anew.
 */
import { percentOf } from '@/core'
import { barcodeOf, diabetesTotalsOf, KIND_OF, sidesOf, type ClaimedLine } from '@/claims'
import { isShortUse, oxygenRent, paysNoShare, type OxygenKind } from '@/core/order/insured-share'
import { distribute, enterAmount, splitTax, sumOf, type Amounts } from '../issuing'
import type { ClaimFacts } from './claim-facts'

/** A line of a tax invoice. Dates are "YYYY-MM-DD", amounts are whole won, and `unitCost` includes the tax. */
export interface InvoiceLine {
  id: number
  /**
   * Null if the line belongs to neither the home nor the portable device, as with lines that are
   * created without a kind.
   */
  kind: OxygenKind | null
  date: string
  itemName: string
  spec: string
  quantity: number
  unitCost: number
  supply: number
  tax: number
  remark: string
  /** Added by the user, not from the order. */
  isAdded?: boolean
}

/** The insurer's share of a concentrator's rent, or the whole tariff for patients who pay no share. */
export function invoicedPrice(
  { side, price }: ClaimedLine,
  { claimType, patientType, use }: Pick<ClaimFacts, 'claimType' | 'patientType' | 'use'>,
): number {
  if (claimType !== 'oxygen') return price
  // A rent of 120,000 is invoiced as 108,000; `patientShareOf` puts the other 12,000 on the
  // receipt.
  if (!paysNoShare(patientType)) return percentOf(price, 90)
  // Short use matters for the portable device alone: 1 to 11 January costs 100,000 instead of
  // 200,000.
  const isShort = side === 'mobile' && isShortUse(use.mobile.start, use.mobile.end)
  // Without a side there is no tariff to look up, so the line keeps its own price.
  return side ? oxygenRent(side, isShort) : price
}

/** The patient's share of a claimed line in won. */
export function patientShareOf(
  { price, quantity }: ClaimedLine,
  { claimType, patientType, isForSensors }: Pick<ClaimFacts, 'claimType' | 'patientType' | 'isForSensors'>,
): number {
  if (paysNoShare(patientType)) return 0
  // Covers the whole quantity, unlike `invoicedPrice`, which is per unit: two sensors at 90,000
  // give 30 percent of 180,000, 54,000.
  return percentOf(price * quantity, claimType === 'assistance' ? 100 : isForSensors ? 30 : 10)
}

function itemNameOf({ line, side }: ClaimedLine, { claimType, use }: ClaimFacts): string {
  if (claimType !== 'oxygen') return line?.item.name ?? ''
  if (!side) return '산소발생기 임대료'
  const { start, end } = use[side]
  // `openLines` can recognise a device by the kind in the item name of an issued invoice, so the
  // wording matters beyond display. The period is added if both of its days are known.
  return `${KIND_OF[side]} 산소발생기 임대료${start && end ? ` (${start} ~ ${end})` : ''}`
}

/**
 * Unknown dates are "", so the first truthy one is the best known date.
 */
const first = (...days: string[]) => days.find(Boolean) ?? ''

function dateOf({ side }: ClaimedLine, facts: ClaimFacts): string {
  const { use, oxygenEnd, rentalEnd, purchaseDate, orderDate, taxInvoiceDate, claimType } = facts
  // The end of the device's own use comes before the dates of the order, so two devices on one
  // claim can have different days.
  if (side) return first(use[side].end, oxygenEnd, rentalEnd, taxInvoiceDate, orderDate)
  const bought = claimType === 'oxygen' ? [] : [purchaseDate, orderDate]
  return first(...bought, taxInvoiceDate, rentalEnd, orderDate)
}

const totalOf = ({ supply, tax }: InvoiceLine) => supply + tax

/**
 * Shared by all lines and not reset, so lines created later don't repeat an id.
 */
let lastId = 0
export function computeAmounts(line: InvoiceLine, taxType: string): void {
  // The unit cost includes the tax, so the product is split and nothing is added on top. It is
  // rounded first because amounts are whole won.
  const { supply, tax } = splitTax(Math.round(line.quantity * line.unitCost), taxType)
  Object.assign(line, { supply, tax })
}
/** Keeps the total. */
export function applyTaxType(line: InvoiceLine, taxType: string): void {
  // Starts from the amounts and not from quantity × unit cost, which can differ after `enterSum`:
  // a total of 100 for 3 pieces has a unit cost of 33, and 3 × 33 would lose 1 won.
  const { supply, tax } = splitTax(totalOf(line), taxType)
  Object.assign(line, { supply, tax })
}
export function createLine(fields: Partial<InvoiceLine>, taxType = '과세'): InvoiceLine {
  const line = {
    id: ++lastId,
    kind: null,
    date: '',
    itemName: '',
    spec: '',
    quantity: 1,
    unitCost: 0,
    supply: 0,
    tax: 0,
    remark: '',
    ...fields,
  }
  // Replaces any `supply` and `tax` passed in `fields`, so callers set the price through
  // `unitCost`.
  computeAmounts(line, taxType)
  return line
}

export function createInvoiceLines(facts: ClaimFacts, today: string): InvoiceLine[] {
  const { claimType, devices, lines, taxInvoiceAmount } = facts
  if (!lines.length) {
    // Without claimed lines the amount stored with the claim becomes a single line, and without
    // that amount the invoice starts empty.
    if (!taxInvoiceAmount) return []
    const itemName = claimType === 'oxygen' ? '산소치료' : '당뇨소모성재료'
    return [createLine({ date: writeDateOf(facts, today), itemName, unitCost: taxInvoiceAmount })]
  }
  return lines.map((claimed) => {
    const { line, side, quantity } = claimed
    // The barcode of the ordered device comes first; the claim's device number serves for devices
    // that the order lacks.
    const number = line ? barcodeOf(line) : side ? devices[side] : ''
    return createLine({
      kind: side,
      date: dateOf(claimed, facts) || today,
      itemName: itemNameOf(claimed, facts),
      spec: claimType === 'oxygen' ? number : '',
      quantity,
      unitCost: invoicedPrice(claimed, facts),
    })
  })
}

/** An invoice issued before the use has ended must not contain lines of later days. */
export function limitDates(lines: readonly InvoiceLine[], writeDate: string): void {
  // Comparing as text works because "YYYY-MM-DD" sorts by time. An empty date is never later and
  // stays empty.
  for (const line of lines) if (line.date > writeDate) line.date = writeDate
}

/** The last day of the claimed use, or the day of purchase. */
export function writeDateOf(facts: ClaimFacts, today: string): string {
  const { claimType, receiptType, use, purchaseDate, orderDate, taxInvoiceDate } = facts
  if (claimType !== 'oxygen') return first(purchaseDate, orderDate, taxInvoiceDate, today)
  const ends = sidesOf(receiptType).map((kind) => use[kind].end)
  // The latest end wins: 2026-02-04 over 2026-01-31. Empty ends sort to the front, so today is
  // used when no end is known.
  return ends.sort().at(-1) || today
}

/** The patient's share. */
export function receiptAmounts(facts: ClaimFacts): Amounts {
  const { claimType, claimAmount, personalAmount, supportCap, patientType, lines } = facts
  // One amount other than 0 is enough to trust both, so a patient who pays nothing gets 0 and not
  // the full price.
  if (claimType === 'assistance' && (claimAmount || personalAmount)) return splitTax(personalAmount)
  if (supportCap !== null) {
    // The cap applies to the sum of all lines. With costs of 123,000 and a cap of 81,000 the
    // insurer pays 72,900 and the patient 50,100.
    const total = lines.reduce((sum, { price, quantity }) => sum + price * quantity, 0)
    const insurerPercent = paysNoShare(patientType) ? 100 : undefined
    return splitTax(diabetesTotalsOf(total, supportCap, insurerPercent).totalPatient)
  }
  return sumOf(lines.map((claimed) => splitTax(patientShareOf(claimed, facts))))
}

export const receiptItemName = ({ lines }: ClaimFacts): string =>
  lines
    .map(({ line, side }) => line?.item.name ?? (side && KIND_OF[side]))
    .filter(Boolean)
    .join(', ')

/** Distributes an entered sum over the lines, so that they add up to it. */
export function enterSum(lines: InvoiceLine[], what: keyof Amounts, entered: number, taxType: string): void {
  // The present totals are the weights, so each line keeps its proportion of the new sum.
  const shares = distribute(entered, lines.map(totalOf))
  lines.forEach((line, at) => {
    const amounts = { supply: line.supply, tax: line.tax, total: totalOf(line) }
    // Updates `amounts` in place; the line receives the results afterwards.
    enterAmount(amounts, what, shares[at], taxType)
    const { supply, tax, total } = amounts
    // A quantity of 0 counts as 1 to avoid dividing by zero. The unit cost is rounded, so supply
    // and tax hold the exact amounts.
    Object.assign(line, { supply, tax, unitCost: Math.round(total / (line.quantity || 1)) })
  })
}
