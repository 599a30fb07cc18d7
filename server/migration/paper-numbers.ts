/*
 * Matches rows of tax invoices or cash receipts to oxygen claims and stores the numbers in them.
 * Both routes share match and differ in the list they read and the function that places its rows.
 * That function decides the fate of the whole list first; then only rows with the fate 'new'
 * change a claim.
 */
import {
  placeInvoices,
  placeReceipts,
  type InvoiceRow,
  type PaperClaim,
  type Placement,
  type ReceiptRow,
} from '@bridge/imports/paper-numbers'
import type { Call, Route, Row } from '../engine'

/**
 * Two fates share 'notFound', so only the reason tells a mismatch from a missing claim.
 */
const STATUS = { new: 'matched', known: 'skipped', mismatch: 'notFound', none: 'notFound' } as const

/** Claim fields for number, day and amount. The fields of a second invoice or receipt end in 2. */
const written = ({ papers = [] }: Placement): Row =>
  Object.fromEntries(
    papers.flatMap(({ slot, number, day, amount }) => {
      // The 2 moves behind the field name: a slot "x2" fills x2, x_date2 and x_amount2, while "x"
      // fills x, x_date and x_amount.
      const [kind, end] = slot.endsWith('2') ? [slot.slice(0, -1), '2'] : [slot, '']
      return [
        [slot, number],
        [`${kind}_date${end}`, day],
        [`${kind}_amount${end}`, String(amount ?? '')],
      ]
    }),
  )

const stored = ({ papers = [] }: Placement) => {
  // The first paper alone decides the document's name, so the papers of one placement must be of
  // one kind.
  const slots = papers.map(({ slot }) => (slot.endsWith('2') ? '②' : '①')).join('')
  return `${papers[0]?.slot.startsWith('tax') ? '세금계산서' : '현금영수증'}${slots}에 저장했습니다.`
}

/** Stores the numbers of invoices or receipts in open claims and returns the outcome of each row. */
const match = (list: string, place: (rows: Row[], claims: PaperClaim[]) => Placement[]) => (call: Call) => {
  const rows: Row[] = call.sent[list]
  const placements = place(rows, call.records.list('oxygen_claims') as PaperClaim[])
  // Placements are paired with rows by index, so the placing function must return one per row in
  // the same order.
  const details = placements.map((placement, index) => {
    const { fate, claim, reason } = placement
    const row = rows[index]
    if (fate === 'new') call.records.change('oxygen_claims', claim!.num, written(placement))
    return {
      status: STATUS[fate],
      reason: fate === 'new' ? stored(placement) : reason,
      category: row.category ?? null,
      claimStatus: claim?.status ?? null,
      name: claim?.name ?? row.recipientName ?? '',
      birth6: row.birth6 ?? null,
      registrationNumber: row.registrationNumber ?? row.issuanceMethod ?? '',
    }
  })
  const count = (status: string) => details.filter((detail) => detail.status === status).length
  const counts = { matched: count('matched'), skipped: count('skipped'), notFound: count('notFound') }
  return { data: { total: rows.length, ...counts, details } }
}

export const paperNumberRoutes: Route[] = [
  {
    on: 'POST /matchTaxInvoiceData',
    required: ['taxInvoiceRows[]'],
    run: match('taxInvoiceRows', (rows, claims) => placeInvoices(rows as InvoiceRow[], claims)),
  },
  {
    on: 'POST /matchCashReceiptData',
    required: ['cashReceiptRows[]'],
    run: match('cashReceiptRows', (rows, claims) => placeReceipts(rows as ReceiptRow[], claims)),
  },
]
