import { amountOf } from '@bridge/imports/numbers'
import { ask, isOutcomeUnknown, refusalOf } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { kindOf, type IssuedDocument } from './document'
import { clearDocument, isCancelledAtRelay, revocationKey } from './records'
import { relayAccount } from './relay'

interface Cancellation {
  /** "reported": the tax office already has the invoice. It stays valid and can only be corrected on the relay's pages. */
  outcome: 'cancelled' | 'reported'
  /** False: the claim or order still shows it. */
  isCleared: boolean
}

const ALREADY_REPORTED = -11002030
const isReportedToTaxOffice = (error: unknown): boolean => {
  const { popbillError, message } = refusalOf(error)
  return popbillError?.code === ALREADY_REPORTED || (message ?? '').includes('발행완료 상태의')
}

function cancelAtRelay({ slot, key, number, date, amount, record = {} }: IssuedDocument): Promise<unknown> {
  const options = { silent: true }
  if (kindOf(slot) === 'taxInvoice') {
    const request = { mgtKey: key, memo: '발행 취소', ...relayAccount() }
    return ask('POST /popbill/taxinvoice/cancelIssue', request, options)
  }
  // A revocation is a separate document with the amounts of the receipt.
  const total = amountOf(record.totalAmount ?? amount) ?? 0
  const supply = record.supplyCost ? (amountOf(record.supplyCost) ?? 0) : Math.round(total / 1.1)
  const revokeData = {
    mgtKey: revocationKey(key),
    orgConfirmNum: number,
    orgTradeDate: digitsOf(date),
    smssendYN: false,
    memo: '현금영수증 취소 발행',
    isPartCancel: false,
    cancelType: '1',
    supplyCost: String(supply),
    tax: String(total - supply),
    serviceFee: String(record.serviceFee || 0),
    totalAmount: String(total),
  }
  return ask('POST /popbill/cashbill/cancelIssue', { revokeData, ...relayAccount() }, options)
}

/** The claim or order keeps the document until the relay or the tax office has answered. */
export async function cancelDocument(document: IssuedDocument): Promise<Cancellation> {
  let outcome: Cancellation['outcome'] = 'cancelled'
  try {
    await cancelAtRelay(document)
  } catch (error) {
    if (!isOutcomeUnknown(error) && isReportedToTaxOffice(error)) outcome = 'reported'
    else if (!(await isCancelledAtRelay(document))) throw error
  }
  return { outcome, isCleared: await clearDocument(document, { isReported: outcome === 'reported' }) }
}

export function sendToTaxOffice(
  { key }: Pick<IssuedDocument, 'key'>,
  memo = '국세청 즉시 전송',
): Promise<unknown> {
  return ask('POST /popbill/taxinvoice/sendToNTS', { mgtKey: key, memo, ...relayAccount() }, { silent: true })
}
