import { amountOf } from '@bridge/imports/numbers'
import { barcodeOf, claimedLines, KIND_OF, receiptTypeOf as typeOf, SIDES, sidesOf } from '@/claims'
import { $format } from '@/core'
import { isCollected } from '@/core/order/line'
import { lineOfStored } from '@/core/order/line-sources'
import { dayOf } from '@/core/text/days'
import { digitsOf } from '@/core/text/digits'
import {
  invoiceTariff,
  isShortUse,
  paysNoShare,
  receiptTariff,
  type OxygenKind,
} from '@/core/order/insured-share'
import {
  applyTaxType,
  createLine,
  enterSum,
  invoicedPrice,
  patientShareOf,
  type InvoiceLine,
} from '../claim/invoice-lines'
import {
  overlap,
  partOfInvoice,
  splitTax,
  sumOf,
  type Amounts,
  type DocumentOwner,
  type DocumentSlot,
  type IssuedDocument,
  type StoredDocument,
} from '../issuing'
import type { BulkIssuanceRow } from '../screens'

export type BulkKind = 'taxInvoice' | 'cashReceipt'
export const BULK_NAMES: Record<BulkKind, string> = {
  taxInvoice: '전자세금계산서',
  cashReceipt: '현금영수증',
}

/** Documents of a claim. All of its rows share this object. */
export type IssuedSlots = Partial<Record<DocumentSlot, BulkInvoice>>
interface BulkInvoice extends StoredDocument {
  /** The device it is for, null for both, undefined until the document was read. */
  part?: OxygenKind | null
}

export function bulkInvoice(document: IssuedDocument): BulkInvoice {
  const { key, number, date, amount } = document
  return { key, number, date, amount, part: partOfInvoice(document) }
}

/** One document that can be issued: for a claim, or for one of its two devices. */
export interface BulkRow {
  key: string
  of: DocumentOwner
  claim: BulkIssuanceRow
  issued: IssuedSlots
  kind: BulkKind
  /** The device of this row, if two devices get separate invoices. */
  part: OxygenKind | null
  receiptType: string
  writeDate: string
  /** The user has entered the date. */
  isDated: boolean
  taxType: string
  /** Cash receipts show only their sum. */
  lines: InvoiceLine[]
  buyer: Record<'corpName' | 'ceoName' | 'phone' | 'address' | 'number', string>
  /** Item name of a cash receipt. */
  itemName: string
}

/** From the claim, else from its devices. */
function receiptTypeOf(claim: BulkIssuanceRow): string {
  if (claim.receiptType.trim()) return claim.receiptType.trim()
  const lines = (claim.products ?? []).map(lineOfStored).filter((line) => !isCollected(line))
  const ordered = new Set(claimedLines('oxygen', {}, lines).map(({ side }) => side))
  const isUsed = (kind: OxygenKind) =>
    ordered.has(kind) ||
    [
      claim[`${kind}StartDate`],
      claim[`${kind}EndDate`],
      claim[`${kind}OxygenNumber`],
      claim[`${kind}Count`],
    ].some(Boolean)
  return typeOf(SIDES.filter(isUsed))
}

const endOf = (claim: BulkIssuanceRow, kind: OxygenKind) => dayOf(claim[`${kind}EndDate`])
const lastEnd = (claim: BulkIssuanceRow, kinds: readonly OxygenKind[]) =>
  kinds
    .map((kind) => endOf(claim, kind))
    .sort()
    .at(-1)

/** A rented device and its amount on a document. */
interface Charge {
  device: OxygenKind
  rent: number
  quantity: number
  unitCost: number
  /** The device's own number, if the order has it. */
  number: string
}

/** The same amounts as in the claim's own dialog, home devices first. */
function chargesOf(claim: BulkIssuanceRow, kind: BulkKind): Charge[] {
  const useOf = (device: OxygenKind) => ({
    start: dayOf(claim[`${device}StartDate`]),
    end: endOf(claim, device),
  })
  const scope = {
    receipt_type: receiptTypeOf(claim),
    home_oxygen_number: claim.homeOxygenNumber,
    mobile_oxygen_number: claim.mobileOxygenNumber,
    mobile_start_date: claim.mobileStartDate,
    mobile_end_date: claim.mobileEndDate,
  }
  const facts = {
    claimType: 'oxygen',
    patientType: claim.customerType,
    use: { home: useOf('home'), mobile: useOf('mobile') },
    isForSensors: false,
  } as const
  return claimedLines('oxygen', scope, (claim.products ?? []).map(lineOfStored)).flatMap((claimed) => {
    const { line, side, price, quantity } = claimed
    if (!side) return []
    const unitCost =
      kind === 'taxInvoice'
        ? invoicedPrice(claimed, facts)
        : patientShareOf({ ...claimed, quantity: 1 }, facts)
    return { device: side, rent: price, quantity, unitCost, number: line ? barcodeOf(line) : '' }
  })
}

/** Device numbers in the order of the lines. The claim itself stores only one of each kind. */
export function numbersOf({ claim, kind }: BulkRow, device: OxygenKind): string[] {
  const own = chargesOf(claim, kind).filter((charge) => charge.device === device)
  return own.length > 1 ? own.map(({ number }) => number) : [claim[`${device}OxygenNumber`]]
}

function tariffOf(claim: BulkIssuanceRow, device: OxygenKind, kind: BulkKind): number {
  const isShort = device === 'mobile' && isShortUse(dayOf(claim.mobileStartDate), dayOf(claim.mobileEndDate))
  if (kind === 'taxInvoice') return invoiceTariff(device, claim.customerType, isShort)
  return paysNoShare(claim.customerType) ? 0 : receiptTariff(device, isShort)
}

/** Rents from the order whose amounts differ from the tariff, unless the user has entered others. */
export const ownRentsOf = ({ claim, receiptType, kind, lines }: BulkRow): number[] => {
  const charges = chargesOf(claim, kind)
  return sidesOf(receiptType).flatMap((device) => {
    const own = charges.filter((charge) => charge.device === device)
    const amount = own.reduce((sum, { unitCost, quantity }) => sum + unitCost * quantity, 0)
    const isProposed = own.every(({ unitCost }) =>
      lines.some((line) => line.kind === device && line.unitCost === unitCost),
    )
    if (!isProposed || amount === tariffOf(claim, device, kind)) return []
    return own.flatMap(({ rent, quantity }) => Array<number>(quantity).fill(rent))
  })
}

const PLAIN_ITEM = '산소발생기 임대료'
const itemNameOf = (kind: OxygenKind): string => `${KIND_OF[kind]} ${PLAIN_ITEM}`

function storedIn(claim: BulkIssuanceRow): IssuedSlots {
  const { keys = {} } = claim
  const stored = (slot: DocumentSlot, number: string, date: string, amount: string) =>
    number.trim()
      ? { key: keys[slot] ?? '', number, date: dayOf(date), amount: amountOf(amount) ?? 0 }
      : undefined
  return {
    taxInvoice: stored('taxInvoice', claim.taxInvoice, claim.taxInvoiceDate, claim.taxInvoiceAmount),
    taxInvoice2: stored('taxInvoice2', claim.taxInvoice2, claim.taxInvoiceDate2, claim.taxInvoiceAmount2),
    cashReceipt: stored(
      'cashReceipt',
      claim.cashReceipt || claim.cashReceipt2,
      claim.cashReceiptDate,
      claim.cashReceiptAmount,
    ),
  }
}

export interface BulkClaim {
  claim: BulkIssuanceRow
  issued: IssuedSlots
}
/** A claim can be in two folders, so duplicates are removed. */
export const bulkClaims = (claims: readonly BulkIssuanceRow[]): BulkClaim[] =>
  [...new Map(claims.map((claim) => [claim.num, claim])).values()].map((claim) => ({
    claim,
    issued: storedIn(claim),
  }))

export function rowOf({ claim, issued }: BulkClaim, kind: BulkKind, today: string): BulkRow {
  const receiptType = receiptTypeOf(claim)
  const devices = sidesOf(receiptType)
  const writeDate = (kind === 'taxInvoice' && lastEnd(claim, devices)) || today
  const lines = chargesOf(claim, kind).map(({ device, unitCost, quantity }) => {
    const date = endOf(claim, device) || writeDate
    return createLine({ kind: device, date, itemName: itemNameOf(device), unitCost, quantity })
  })
  const number = digitsOf(claim.residentNumber)
  return {
    key: String(claim.num),
    of: { orderId: claim.orderId, claimType: claim.claimType, claimId: claim.num },
    claim,
    issued,
    kind,
    part: null,
    receiptType,
    writeDate,
    isDated: false,
    taxType: '과세',
    lines: lines.length ? lines : [createLine({ date: writeDate, itemName: PLAIN_ITEM })],
    buyer: {
      corpName: claim.name.trim(),
      ceoName: claim.name.trim(),
      phone: claim.phone,
      address: claim.address ?? '',
      number: number || (kind === 'cashReceipt' ? digitsOf(claim.phone) : ''),
    },
    itemName: devices.length === 1 ? itemNameOf(devices[0]) : PLAIN_ITEM,
  }
}

export const amountsOf = ({ lines }: BulkRow): Amounts => sumOf(lines)

/** Splits a row for two devices in two, which share its line objects. */
export function splitRow(row: BulkRow): BulkRow[] {
  if (row.receiptType !== '동시접수') return [row]
  return SIDES.map((part) => ({
    ...row,
    key: `${row.key}-${part}`,
    part,
    receiptType: KIND_OF[part],
    writeDate: (!row.isDated && endOf(row.claim, part)) || row.writeDate,
    lines: row.lines.filter(({ kind }) => (kind ?? 'home') === part),
    buyer: { ...row.buyer },
  }))
}

/** Reverses `splitRow` and keeps the entered amounts. */
export function joinRows(rows: readonly BulkRow[]): BulkRow[] {
  const joined = new Map<string, BulkRow>()
  for (const { part, ...row } of rows) {
    const key = String(row.claim.num)
    const first = joined.get(key)
    if (!first) {
      joined.set(key, { ...row, key, part: null, receiptType: part ? '동시접수' : row.receiptType })
      continue
    }
    first.lines = [...first.lines, ...row.lines]
    if (row.writeDate > first.writeDate) first.writeDate = row.writeDate
    setTaxType(first, first.taxType)
  }
  return [...joined.values()]
}

/** Invoices for the devices of a row. Until an invoice was read, it counts for both devices. */
const invoicesOf = ({ issued, part }: Pick<BulkRow, 'issued' | 'part'>): BulkInvoice[] => {
  const { taxInvoice: one, taxInvoice2: two } = issued
  // The second slot only holds invoices for one device, usually the portable one.
  return [one, two && { ...two, part: two.part ?? 'mobile' }].filter(
    (invoice) => !!invoice && overlap(invoice.part ?? null, part),
  ) as BulkInvoice[]
}
/** Whether there is nothing left to issue for a row. */
export const isIssued = (row: Pick<BulkRow, 'issued' | 'kind' | 'part'>): boolean =>
  row.kind === 'cashReceipt' ? !!row.issued.cashReceipt : invoicesOf(row).length > 0

/** Date and amounts of a row. After issuing they come from its documents, which store only the total. */
export function shownOf(row: BulkRow): Amounts & { date: string } {
  const { issued, kind, writeDate, taxType } = row
  const own = amountsOf(row)
  if (!isIssued(row)) return { date: writeDate, ...own }
  const documents = kind === 'cashReceipt' ? [issued.cashReceipt!] : invoicesOf(row)
  const total = documents.reduce((sum, { amount }) => sum + amount, 0)
  const amounts = total && total !== own.total ? splitTax(total, taxType) : own
  return { date: documents[0]?.date || writeDate, ...amounts }
}

/** The home device uses the first slot and the portable one the second, unless it is taken. */
export function slotOf({ kind, part, issued }: BulkRow): 'taxInvoice' | 'taxInvoice2' | 'cashReceipt' {
  if (kind === 'cashReceipt' || !part) return kind
  const [own, other] =
    part === 'mobile' ? (['taxInvoice2', 'taxInvoice'] as const) : (['taxInvoice', 'taxInvoice2'] as const)
  return issued[own] ? other : own
}

export const setDate = (row: BulkRow, day: string): void =>
  void Object.assign(row, { writeDate: day, isDated: true })
export const setTotal = (row: BulkRow, total: number): void =>
  enterSum(row.lines, 'total', total, row.taxType)
export function setTaxType(row: BulkRow, taxType: string): void {
  row.taxType = taxType
  row.lines.forEach((line) => applyTaxType(line, taxType))
}

export const blankFilter = () => ({ state: 'all', receipt: 'all', customer: 'all' })
type Filter = ReturnType<typeof blankFilter>

const RECEIPTS: Record<string, string> = { home: '가정용', mobile: '휴대용', both: '동시접수' }
const CUSTOMERS: Record<string, string> = { chaseangwi: '차상위', gicho: '기초' }

export function matchesFilter(row: BulkRow, { state, receipt, customer }: Filter): boolean {
  const type = row.claim.customerType.trim()
  if (row.kind === 'cashReceipt') {
    // Patients who pay no share need no receipt. The filter can still show basic recipients.
    const isRequested = type === '기초' && customer === 'gicho'
    if (isIssued(row) || (paysNoShare(type) && !isRequested)) return false
  }
  if (customer === 'oxygen' ? paysNoShare(type) : customer !== 'all' && type !== CUSTOMERS[customer])
    return false
  if (state !== 'all' && isIssued(row) !== (state === 'issued')) return false
  return receipt === 'all' || row.receiptType === RECEIPTS[receipt] || (receipt === 'both' && !!row.part)
}

/** "5201011234567" → "520101-1234567" */
export function residentNumberOf({ claim: { residentNumber } }: BulkRow): string {
  return $format.residentNumber(residentNumber) || '-'
}

/** "가정용 3차 / 휴대용 2차" */
export function cycleText({ claim, receiptType }: BulkRow): string {
  const text = (kind: OxygenKind) => `${KIND_OF[kind]} ${parseInt(claim[`${kind}Count`]) || 1}차`
  return sidesOf(receiptType).map(text).join(' / ') || '-'
}
