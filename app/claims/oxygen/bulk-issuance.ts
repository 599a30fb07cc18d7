/*
 * Selects the claims that can get tax invoices and cash receipts, and opens one screen for all of
 * them. `issuanceRows` filters the claims and turns them into rows, `withOrders` adds the data of
 * their orders, and `openBulkIssuance` runs both before it hands the rows to the screen.
 */
import { openScreen, withBusyDialog, showFailure } from '@/core'
import type { Screens } from '@/core/dialogs/screens'
import { readOrders } from '@/core/order/read-orders'
import type { OxygenPatientRow } from './board/patient-row'
import { PORTAL_STAGES } from './stages'

/**
 * Derived from the screen's own parameter, so a change of its row shape shows up here as a type
 * error.
 */
type BulkIssuanceRow = Parameters<Screens['bulk-issuance']>[0]['rows'][number]

/**
 * Fields copied to the row under the same name. `as const` keeps the literal names from which
 * `Text` is built.
 */
const TEXTS = [
  ...(['name', 'phone', 'residentNumber', 'receiptType', 'homeCount', 'mobileCount'] as const),
  ...(['homeOxygenNumber', 'mobileOxygenNumber'] as const),
  ...(['homeStartDate', 'homeEndDate', 'mobileStartDate', 'mobileEndDate'] as const),
  ...(['taxInvoice', 'taxInvoiceAmount', 'taxInvoiceDate'] as const),
  ...(['taxInvoice2', 'taxInvoiceAmount2', 'taxInvoiceDate2'] as const),
  ...(['cashReceipt', 'cashReceipt2', 'cashReceiptAmount', 'cashReceiptDate'] as const),
]
type Text = (typeof TEXTS)[number]

/** One row for each claim that can still need documents. */
export function issuanceRows(
  claims: readonly OxygenPatientRow[],
  basicTypes: readonly string[],
): BulkIssuanceRow[] {
  // A basic type is due at any stage but '청구완료'; other types only at a stage in PORTAL_STAGES.
  // Blanks around the type do not matter.
  const due = claims.filter(({ status, patientType }) =>
    basicTypes.includes(patientType.trim()) ? status !== '청구완료' : PORTAL_STAGES.includes(status),
  )
  // The Map drops repeated ids: the row keeps the place of the first claim but the data of the
  // last. Mind the numbering of the keys: `mgt_key2` belongs to the cash receipt and `mgt_key3` to
  // the second invoice.
  return [...new Map(due.map((claim) => [claim.id, claim])).values()].map((claim) => ({
    ...(Object.fromEntries(TEXTS.map((name) => [name, claim[name]])) as Record<Text, string>),
    claimType: 'oxygen',
    orderId: claim.orderId,
    num: claim.id,
    customerType: claim.patientType,
    keys: {
      taxInvoice: claim.record.mgt_key,
      taxInvoice2: claim.record.mgt_key3,
      cashReceipt: claim.record.mgt_key2,
    },
  }))
}

/** Adds order data on which prices depend. */
export async function withOrders(rows: readonly BulkIssuanceRow[]): Promise<BulkIssuanceRow[]> {
  const orders = await readOrders(rows.map(({ orderId }) => Number(orderId)))
  return rows.map((row) => {
    // An order that was not found gives `{}`, so `order` is undefined and the row passes
    // unchanged, keeping its position.
    const { order, products } = orders.get(Number(row.orderId)) ?? {}
    if (!order) return row
    return {
      ...row,
      address: order.address ?? '',
      email: order.email ?? '',
      deliveryStatus: order.delivery_status ?? '',
      rentalStatus: order.rental_status ?? '',
      orderDate: order.created_at ?? '',
      memo: order.memo ?? '',
      totalAmount: order.total_amount ?? '',
      products: products ?? [],
    }
  })
}

/**
 * Opens the issuance of tax invoices and cash receipts for many claims. Patients of `basicTypes` get documents at every
 * stage before completion. If the orders cannot be read it stays closed, because prices would be wrong.
 */
export async function openBulkIssuance(
  claims: readonly OxygenPatientRow[],
  { basicTypes, onIssued }: { basicTypes: readonly string[]; onIssued: () => void },
): Promise<void> {
  try {
    const rows = await withBusyDialog('대량 발행 준비 중...', '주문서 정보를 불러오고 있습니다.', () =>
      withOrders(issuanceRows(claims, basicTypes)),
    )
    await openScreen('bulk-issuance', { rows, onIssued })
  } catch (error) {
    await showFailure(error, '대량 발행', '주문서 정보를 불러오지 못했습니다.')
  }
}
