import type { RelayDocument } from '@bridge/server'
import type { OxygenKind } from '@/core/order/insured-share'
import type { DocumentSlot, IssuedDocument, StoredDocument, StoredDocuments } from './document'

/**
 * A claim for two oxygen devices has one invoice for both, or one for each. Until the relay knows an invoice, only its key
 * shows which devices it is for:
 * - "TI1767225600000": both. An H at the end means the home device, an M the portable one.
 * - T1 or T2 at the start: home or portable device, in bulk issuing.
 * - R at the end: the tax office has an earlier invoice that is no longer stored here.
 * - X at the end: the same, but no document was sent with this key.
 */
const CLAIM_KEY = /^[A-Z]+(\d{13})([HM]?)([RX]?)$/
const LETTERS = { home: 'H', mobile: 'M' }

let lastTime = 0
/** Unique on this computer. */
export function documentKey(
  prefix: string,
  part: OxygenKind | null = null,
  end: '' | 'R' | 'X' = '',
): string {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return prefix + lastTime + (part ? LETTERS[part] : '') + end
}

export function partOfKey(key: string): OxygenKind | null {
  const letter = CLAIM_KEY.exec(key)?.[2]
  if (letter === 'H' || key.startsWith('T1')) return 'home'
  return letter === 'M' || key.startsWith('T2') ? 'mobile' : null
}

function inferOxygenTypeFromDetailList(detailList: RelayDocument['detailList']): OxygenKind | null {
  const names = (detailList ?? []).map(({ itemName }) => String(itemName ?? ''))
  const [home, mobile] = ['가정용', '휴대용'].map((word) => names.some((name) => name.includes(word)))
  return home === mobile ? null : home ? 'home' : 'mobile'
}

/** The device an invoice is for, null for both. Read from the item names, else from the key. */
export function partOfInvoice({ record, key }: Pick<IssuedDocument, 'record' | 'key'>): OxygenKind | null {
  const names = (record?.detailList ?? []).map(({ itemName }) => String(itemName ?? '')).join()
  return /가정용|휴대용/.test(names) ? inferOxygenTypeFromDetailList(record?.detailList) : partOfKey(key)
}

const endOf = (key: string) => CLAIM_KEY.exec(key)?.[3]
export const isMarker = (key: string): boolean => endOf(key) === 'X'
/** The tax office has an earlier invoice for the same devices. */
export const followsReported = (key: string): boolean => Boolean(endOf(key))

/** Whether two invoices are for the same device. null means both devices. */
export const overlap = (one: OxygenKind | null, other: OxygenKind | null): boolean =>
  !one || !other || one === other

/** The relay stores a document immediately. One that it doesn't know after this time was never sent. */
const PENDING_MS = 10 * 60_000
/** Keys of bulk issuing contain no time. It counts from when this program first read them. */
const firstSeenAt = new Map<string, number>()
function startTimeOf(key: string): number {
  const [, time] = CLAIM_KEY.exec(key) ?? []
  if (time) return Number(time)
  if (!firstSeenAt.has(key)) firstSeenAt.set(key, Date.now())
  return firstSeenAt.get(key)!
}
/** A key is reserved, and it is unknown whether the invoice was issued. */
const isPending = ({ key, number }: StoredDocument): boolean =>
  Boolean(key && !number && !isMarker(key)) && startTimeOf(key) >= Date.now() - PENDING_MS

const INVOICES = ['taxInvoice', 'taxInvoice2'] as const

/** A pending invoice of the claim that prevents one for this part. Invoices for different devices don't block each other. */
export const findBlockingInvoice = (
  status: StoredDocuments,
  slot: DocumentSlot,
  part: OxygenKind | null,
): StoredDocument | undefined =>
  INVOICES.filter((one) => slot !== 'cashReceipt' && slot !== 'statement' && isPending(status[one]))
    .filter((one) => {
      const pendingPart = partOfKey(status[one].key)
      return one === slot ? pendingPart !== part : overlap(pendingPart, part)
    })
    .map((one) => status[one])[0]

/** Whether the tax office has an invoice for the same devices that is no longer stored here. */
export const hasReported = (status: StoredDocuments, part: OxygenKind | null): boolean =>
  INVOICES.some((slot) => followsReported(status[slot].key) && overlap(partOfKey(status[slot].key), part))
