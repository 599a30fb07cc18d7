/*
 * Reads one claim and its issued documents anew and merges them into the shape that the bulk
 * dialog keeps. Both requests run together, and if either fails the whole call rejects. So null
 * means only that the order's claims no longer include this number.
 */
import { ask } from '@/core'
import { factsOf } from '../claim/claim-facts'
import { issuedDocuments, type DocumentOwner } from '../issuing'
import { bulkInvoice, type BulkClaim } from './bulk-rows'

/** Reads the stored claim with its documents. Returns null if it was deleted. */
export async function readClaim({ claim }: BulkClaim): Promise<BulkClaim | null> {
  const { orderId, num, claimType } = claim
  const of: DocumentOwner = { orderId, claimType, claimId: num }
  const [{ data }, documents] = await Promise.all([
    ask('GET /oxygenClaimData/:orderId', { orderId }, { silent: true }),
    issuedDocuments(of),
  ])
  const record = data.find((one) => one.num === num)
  if (!record) return null
  const { name, phone, residentNumber, patientType, receiptType, use, devices } = factsOf(
    'oxygen',
    { ...record },
    {},
    [],
  )
  // An empty phone or resident number falls back to the value already held, while the other listed
  // fields are replaced. Slots without a document are absent from the issued object, which lets a
  // caller clear them.
  return {
    claim: {
      ...claim,
      name,
      phone: phone || claim.phone,
      residentNumber: residentNumber || claim.residentNumber,
      customerType: patientType,
      receiptType,
      homeCount: record.home_count ?? '',
      mobileCount: record.mobile_count ?? '',
      homeStartDate: use.home.start,
      homeEndDate: use.home.end,
      homeOxygenNumber: devices.home,
      mobileStartDate: use.mobile.start,
      mobileEndDate: use.mobile.end,
      mobileOxygenNumber: devices.mobile,
    },
    issued: Object.fromEntries(documents.map((document) => [document.slot, bulkInvoice(document)])),
  }
}
