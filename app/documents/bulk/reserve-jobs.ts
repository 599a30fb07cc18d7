import { createLimiter, RefusedPayload } from '@/core'
import { digitsOf } from '@/core/text/digits'
import {
  issuedDocuments,
  issuingErrorText,
  keyOfRecord,
  listDocuments,
  otherDocuments,
  type DocumentSlot,
} from '../issuing'
import { reserveKey } from '../issuing/issue-document'
import { createPaper, type BulkPaper, type BulkSettings } from './bulk-paper'
import { bulkInvoice, isIssued, slotOf, type BulkRow } from './bulk-rows'

/** A document to issue, with the key that is reserved for it. */
export interface Job {
  row: BulkRow
  slot: DocumentSlot
  key: string
  paper: BulkPaper
}

export const BATCH_SIZE = 100
/** The key of an invoice for one of two devices starts with T1 or T2. */
const PREFIXES = { home: 'T1', mobile: 'T2' }
const prefixOf = ({ kind, part }: BulkRow) => (kind === 'cashReceipt' ? 'CR' : part ? PREFIXES[part] : 'TI')

/** Keys that were reserved here. The relay does not know all of them yet. */
const reservedKeys = new Set<string>()

/** Keys hold date and order. Those that the relay knows are skipped, also those of cancelled documents. */
async function findFreeKeys(rows: readonly BulkRow[]): Promise<string[]> {
  const keyOf = (row: BulkRow, index: number) =>
    `${prefixOf(row)}${digitsOf(row.writeDate)}-${String(row.of.orderId).slice(-9)}-${String(index).padStart(3, '0')}`
  let keys = rows.map(keyOf)
  for (let index = BATCH_SIZE; index < 1000; index += BATCH_SIZE) {
    const listed = await listDocuments(rows[0].kind, keys)
    const taken = new Set([...reservedKeys, ...listed.map(keyOfRecord)])
    if (!keys.some((key) => taken.has(key))) break
    keys = keys.map((key, at) => (taken.has(key) ? keyOf(rows[at], index + at) : key))
  }
  return keys
}

/** Returns null if the document exists. */
async function reserveJob(row: BulkRow, newKey: string, settings: BulkSettings): Promise<Job | null> {
  const documents = await issuedDocuments(row.of)
  const unread = documents.find(({ isUnread }) => isUnread)
  for (const document of documents) row.issued[document.slot] = bulkInvoice(document)
  if (isIssued(row) && !(row.part && unread)) return null
  if (unread) throw new RefusedPayload('발행 여부를 확인하지 못해 보내지 않았습니다.')
  const [other] = await otherDocuments(row.of, row.kind, row.part)
  if (other) throw new RefusedPayload(`${other} 청구의 발행 화면에서 확인 후 발행해주세요.`)
  const slot = slotOf(row)
  const { isNew, ...reserved } = await reserveKey(slot, row.of, { part: row.part, newKey: () => newKey })
  if (isNew) reservedKeys.add(newKey)
  if (reserved.number) {
    row.issued[slot] = reserved
    return null
  }
  return { row, slot, key: reserved.key, paper: createPaper(row, reserved.key, settings) }
}

interface Reserved {
  jobs: Job[]
  /** Number of rows whose document exists. */
  existing: number
  failures: { row: BulkRow; reason: string }[]
}

/** Reserves a key for each row that has no document yet. All rows are of one kind. */
export async function reserveJobs(rows: readonly BulkRow[], settings: BulkSettings): Promise<Reserved> {
  const reserved: Reserved = { jobs: [], existing: 0, failures: [] }
  const keys = await findFreeKeys(rows)
  const limit = createLimiter(25)
  const jobs = await Promise.all(
    rows.map((row, at) =>
      limit(() => reserveJob(row, keys[at], settings)).catch((error: unknown) => {
        const reason = issuingErrorText(error, '발행 여부를 확인하지 못해 보내지 않았습니다.')
        reserved.failures.push({ row, reason })
        return undefined
      }),
    ),
  )
  reserved.jobs = jobs.filter((job) => !!job)
  reserved.existing = jobs.filter((job) => job === null).length
  return reserved
}
