import type { RelayDocument } from '@bridge/server'
import type { OxygenKind } from './amounts'
import type { DocumentSlot, IssuedDocument, StoredDocument, StoredDocuments } from './document'

/**
 * A claim for two oxygen devices has one invoice for both, or one for each. While the relay does not know an invoice yet,
 * only its key tells for what it was begun: TI1767225600000 for all, with H at its end for the device at home and with M for
 * the portable one; of many at once T1 and T2 begin the halves. R at the end: the tax office has an earlier invoice, which is
 * no longer kept here. X is nothing but that note, and nothing was sent under it.
 */
const SINGLE = /^[A-Z]+(\d{13})([HM]?)([RX]?)$/
const LETTERS = { home: 'H', mobile: 'M' }

let lastTime = 0
/** No two are the same. */
export function documentKey(
  prefix: string,
  part: OxygenKind | null = null,
  end: '' | 'R' | 'X' = '',
): string {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return prefix + lastTime + (part ? LETTERS[part] : '') + end
}

export function partOfKey(key: string): OxygenKind | null {
  const letter = SINGLE.exec(key)?.[2]
  if (letter === 'H' || key.startsWith('T1')) return 'home'
  return letter === 'M' || key.startsWith('T2') ? 'mobile' : null
}

function inferOxygenTypeFromDetailList(detailList: RelayDocument['detailList']): OxygenKind | null {
  const names = (detailList ?? []).map(({ itemName }) => String(itemName ?? ''))
  const [home, mobile] = ['가정용', '휴대용'].map((word) => names.some((name) => name.includes(word)))
  return home === mobile ? null : home ? 'home' : 'mobile'
}

/** Which device an invoice is for, by what stands on it; null is for all. Its key tells where the names are silent. */
export function partOfInvoice({ record, key }: Pick<IssuedDocument, 'record' | 'key'>): OxygenKind | null {
  const names = (record?.detailList ?? []).map(({ itemName }) => String(itemName ?? '')).join()
  return /가정용|휴대용/.test(names) ? inferOxygenTypeFromDetailList(record?.detailList) : partOfKey(key)
}

const endOf = (key: string) => SINGLE.exec(key)?.[3]
export const isMarker = (key: string): boolean => endOf(key) === 'X'
/** The tax office has an earlier invoice over the same. */
export const followsReported = (key: string): boolean => Boolean(endOf(key))

/** Whether two invoices would be over the same device. */
export const overlap = (one: OxygenKind | null, other: OxygenKind | null): boolean =>
  !one || !other || one === other

/** The relay takes a document at once or never; what it does not know by then has not been sent. */
const ENDS_AFTER_MS = 10 * 60_000
/** The key of one of many tells no time: it counts from when this program met it. */
const firstSeenAt = new Map<string, number>()
function startTimeOf(key: string): number {
  const [, time] = SINGLE.exec(key) ?? []
  if (time) return Number(time)
  if (!firstSeenAt.has(key)) firstSeenAt.set(key, Date.now())
  return firstSeenAt.get(key)!
}
/** An invoice that somebody has begun, and nobody knows yet whether it has come to be. */
const isPending = ({ key, number }: StoredDocument): boolean =>
  Boolean(key && !number && !isMarker(key)) && startTimeOf(key) >= Date.now() - ENDS_AFTER_MS

const INVOICES = ['taxInvoice', 'taxInvoice2'] as const

/** What was begun for a claim and stands in the way of an invoice for this part. A half is never in the way of the other. */
export const findBlockingInvoice = (
  status: StoredDocuments,
  slot: DocumentSlot,
  part: OxygenKind | null,
): StoredDocument | undefined =>
  INVOICES.filter((one) => slot !== 'cashReceipt' && slot !== 'statement' && isPending(status[one]))
    .filter((one) => {
      const begun = partOfKey(status[one].key)
      return one === slot ? begun !== part : overlap(begun, part)
    })
    .map((one) => status[one])[0]

/** Invoices over the same that the tax office has, though they are no longer kept here. */
export const hasReported = (status: StoredDocuments, part: OxygenKind | null): boolean =>
  INVOICES.some((slot) => followsReported(status[slot].key) && overlap(partOfKey(status[slot].key), part))
