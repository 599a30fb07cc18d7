/*
 * Gathers what the documents of a claim need into one flat `ClaimFacts` object. `readClaimFacts`
 * loads the order and its claims and picks one claim; `factsOf` then maps the rows without any
 * request, so it also works with partial rows. Missing texts and dates become "" and missing
 * amounts 0, which lets later code choose fallbacks by truthiness.
 */
import { amountOf } from '@bridge/imports/numbers'
import type { DiabetesClaim, DocumentClaimType, StoredLine, StoredOrder } from '@bridge/server'
import { claimedLines, claimSupport, isSensorClaim, type ClaimedLine, type ClaimScope } from '@/claims'
import { ask, joinAddress } from '@/core'
import { dayOf } from '@/core/text/days'
import { digitsOf, firstNumberOf } from '@/core/text/digits'
import { residentNumberOf } from '@/core/text/person'
import type { OxygenKind } from '@/core/order/insured-share'
import { lineOfStored } from '@/core/order/line-sources'
import { readClaims, type ClaimRow } from '../issuing'

/** Data of an order and its claim. Dates are "YYYY-MM-DD" or "". 0 means no amount. */
export interface ClaimFacts {
  claimType: DocumentClaimType
  name: string
  residentNumber: string
  phone: string
  address: string
  patientType: string
  /** "가정용", "휴대용" or "동시접수". */
  receiptType: string
  use: Record<OxygenKind, { start: string; end: string }>
  /**
   * Device numbers from the claim. They serve as `spec` of an invoice line when the order lacks
   * the device.
   */
  devices: Record<OxygenKind, string>
  oxygenEnd: string
  rentalEnd: string
  purchaseDate: string
  orderDate: string
  taxInvoiceDate: string
  taxInvoiceAmount: number
  /**
   * If not 0, `blankReceipt` takes this amount instead of calculating the patient's share.
   */
  cashReceiptAmount: number
  claimAmount: number
  personalAmount: number
  /**
   * Raises the patient's share in `patientShareOf` from 10 to 30 percent.
   */
  isForSensors: boolean
  /** Cost of diabetes supplies up to which the insurer pays a share, null if unknown. */
  supportCap: number | null
  /**
   * An entry can lack its `line` if the order doesn't contain the claimed device; `side` then
   * tells which device it is.
   */
  lines: ClaimedLine[]
}

/** Rejects if the claim was deleted or can't be read. */
export async function readClaimFacts(
  orderId: number,
  claimType: DocumentClaimType,
  claimId: number,
): Promise<ClaimFacts> {
  // Both requests run at once, and a failure of either rejects the whole call.
  const [{ order, products }, claims] = await Promise.all([
    ask('GET /orderDetail/:id', { id: orderId }, { silent: true }),
    readClaims({ claimType, orderId }),
  ])
  const claim = claims.find(({ num }) => num === claimId)
  if (!claim) throw new Error('청구 정보를 찾을 수 없습니다.')
  return factsOf(claimType, claim, order, products)
}

/**
 * Null for sensors and for support without a daily cap. `receiptAmounts` then adds up a share per
 * line instead of applying a cap to the sum.
 */
function supportCapOf(claim: Partial<ClaimRow>, orderedOn: string): number | null {
  const support = claimSupport(claim as DiabetesClaim, { orderedOn })
  return support?.dailyCap && !support.sensors ? support.capTotal : null
}

export function factsOf(
  claimType: DocumentClaimType,
  claim: Partial<ClaimRow>,
  order: Partial<StoredOrder>,
  products: readonly StoredLine[],
): ClaimFacts {
  // `??` keeps a stored 0 as "0", while null and undefined become "" and not the words "null" or
  // "undefined".
  const text = (field: string) => String(claim[field] ?? '').trim()
  const day = (field: string) => dayOf(claim[field])
  // Builds the column names from the kind: "home" reads `home_start_date` and `home_end_date`.
  const use = (kind: OxygenKind) => ({ start: day(`${kind}_start_date`), end: day(`${kind}_end_date`) })
  return {
    claimType,
    name: text('name') || (order.name ?? ''),
    residentNumber: digitsOf(text('number')) || residentNumberOf(order),
    phone: firstNumberOf(text('phone') || order.phone1),
    address: joinAddress(order.address, order.addressdetail),
    patientType: text('patient_type'),
    receiptType: text('receipt_type'),
    use: { home: use('home'), mobile: use('mobile') },
    devices: { home: text('home_oxygen_number'), mobile: text('mobile_oxygen_number') },
    oxygenEnd: dayOf(order.oxygen_end),
    rentalEnd: dayOf(order.rental_end),
    purchaseDate: day('purchase_date'),
    orderDate: dayOf(order.orderdate),
    taxInvoiceDate: day('tax_invoice_date'),
    taxInvoiceAmount: amountOf(claim.tax_invoice_amount) ?? 0,
    cashReceiptAmount: amountOf(claim.cash_receipt_amount) ?? 0,
    claimAmount: amountOf(claim.claim_amount) ?? 0,
    personalAmount: amountOf(claim.personal_amount) ?? 0,
    isForSensors: isSensorClaim(claim),
    supportCap: claimType === 'diabetes' ? supportCapOf(claim, dayOf(order.orderdate)) : null,
    lines: claimedLines(claimType, claim as ClaimScope, products.map(lineOfStored)),
  }
}
