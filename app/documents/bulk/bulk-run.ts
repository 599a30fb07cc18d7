import type { BulkCashReceipt, BulkDocumentResult, BulkTaxInvoice, RelayDocument } from '@bridge/server'
import { ask, createLimiter, failureReason, isOutcomeUnknown, RefusedPayload } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { blankInvoice, invoicePaper, receiptPaper } from '../claim/invoice-paper'
import {
  isTaxFree,
  issuedDocuments,
  issuingFault,
  isCancelled,
  listDocuments,
  listKeyOf,
  noteSurely,
  otherDocuments,
  partOfInvoice,
  relayAccount,
  sendToTaxOffice,
  storedOf,
  type DocumentSlot,
  type IssuedDocument,
  type StoredDocument,
} from '../issuing'
import { reserveKey } from '../issuing/issue-document'
import { forgetDocument, pause, releaseKey } from '../issuing/records'
import { amountsOf, isIssued, slotOf, type BulkKind, type BulkRow } from './bulk-rows'

/** What is set for all documents of a run. */
export const blankSettings = () => ({
  issueType: '정발행',
  invoiceeType: '개인',
  purposeType: '청구',
  tradeType: '승인거래',
  tradeUsage: '소득공제용',
  serviceFee: 0,
})
type BulkSettings = ReturnType<typeof blankSettings>

export interface BulkOutcome {
  issued: number
  /** Issued by an earlier run or by another computer. */
  existing: number
  /** "name: why" */
  failures: string[]
  /** Invoices that the tax office gets tomorrow, as it has not taken them today. */
  unsent: number
  /** Why the run ended early. */
  fault?: string
}

type Paper = BulkTaxInvoice | BulkCashReceipt
interface Job {
  row: BulkRow
  slot: DocumentSlot
  key: string
  paper: Paper
}
/** What was handed in together. */
export interface Submission {
  id: string
  kind: BulkKind
  jobs: Job[]
}

const AT_ONCE = 100
/** An invoice for one of two devices says so in its key. */
const PREFIXES = { home: 'T1', mobile: 'T2' }
const prefixOf = ({ kind, part }: BulkRow) => (kind === 'cashReceipt' ? 'CR' : part ? PREFIXES[part] : 'TI')
const silent = { silent: true }

function paperOf(row: BulkRow, key: string, settings: BulkSettings): Paper {
  const { of, buyer, writeDate, taxType, lines } = row
  const about = { _orderId: of.orderId, _oxygenDataId: Number(of.claimId), _claimType: of.claimType }
  if (row.kind === 'cashReceipt') {
    const { supply, tax, total } = amountsOf(row)
    const { tradeType, tradeUsage, serviceFee } = settings
    const taxationType = isTaxFree(taxType) ? '비과세' : '과세'
    const itemName = row.itemName.trim() || lines.map((line) => line.itemName).join(', ')
    const form = { tradeType, tradeUsage, taxationType, supply, tax, total, itemName }
    const paper = receiptPaper({ ...form, identityNum: buyer.number }, buyer.corpName)
    const tradeDT = digitsOf(writeDate)
    return { ...paper, tradeDT, serviceFee: String(serviceFee || 0), mgtKey: key, ...about } as Paper
  }
  const { issueType, invoiceeType, purposeType } = settings
  const form = {
    ...blankInvoice(null, writeDate),
    taxType,
    purposeType,
    invoiceeType,
    invoiceeAddr: buyer.address,
    invoiceeCorpNum: buyer.number,
    invoiceeCorpName: buyer.corpName,
    invoiceeCEOName: buyer.ceoName,
  }
  const paper = { ...invoicePaper(form, lines, writeDate), issueType, invoiceeTEL: buyer.phone }
  const isSecond = slotOf(row) === 'taxInvoice2'
  return {
    ...paper,
    supplyCostTotal: String(paper.supplyCostTotal),
    taxTotal: String(paper.taxTotal),
    totalAmount: String(paper.totalAmount),
    SubmitID: `${isSecond ? 'T2' : 'TI'}-${paper.writeDate}-${of.orderId}`,
    invoicerMgtKey: key,
    ...about,
    _taxInvoiceTarget: isSecond ? 'taxinvoice2' : 'taxinvoice',
  }
}

/** What rows keep of a document. */
export const bulkInvoice = (document: IssuedDocument) => {
  const { key, number, date, amount } = document
  return { key, number, date, amount, part: partOfInvoice(document) }
}

/** Keys that went to a claim; the relay does not know all of them yet. */
const given = new Set<string>()

/** A key tells day and order. What the relay has had before, for a cancelled document too, is passed over. */
async function newKeys(kind: BulkKind, rows: readonly BulkRow[]): Promise<string[]> {
  const keyOf = (row: BulkRow, index: number) =>
    `${prefixOf(row)}${digitsOf(row.writeDate)}-${String(row.of.orderId).slice(-9)}-${String(index).padStart(3, '0')}`
  let keys = rows.map(keyOf)
  for (let index = AT_ONCE; index < 1000; index += AT_ONCE) {
    const listed = await listDocuments(kind, keys)
    const taken = new Set([...given, ...listed.map(listKeyOf)])
    if (!keys.some((key) => taken.has(key))) break
    keys = keys.map((key, at) => (taken.has(key) ? keyOf(rows[at], index + at) : key))
  }
  return keys
}

/** The relay takes a key once: whoever comes second, also from another computer, goes on under the first one's key. */
async function prepare(row: BulkRow, newKey: string, settings: BulkSettings): Promise<Job | null> {
  const documents = await issuedDocuments(row.of)
  const unread = documents.find(({ isUnread }) => isUnread)
  for (const document of documents) row.issued[document.slot] = bulkInvoice(document)
  if (isIssued(row) && !(row.part && unread)) return null
  if (unread) throw new RefusedPayload('발행 여부를 확인하지 못해 보내지 않았습니다.')
  const [other] = await otherDocuments(row.of, row.kind, row.part)
  if (other) throw new RefusedPayload(`${other} 청구의 발행 화면에서 확인 후 발행해주세요.`)
  const slot = slotOf(row)
  const { isNew, ...reserved } = await reserveKey(slot, row.of, { part: row.part, newKey: () => newKey })
  if (isNew) given.add(newKey)
  if (reserved.number) {
    row.issued[slot] = reserved
    return null
  }
  return { row, slot, key: reserved.key, paper: paperOf(row, reserved.key, settings) }
}

let lastName = 0
/** Such as "20260121-111811-1", by the local clock; no two submissions of this computer have the same. */
function nameOf(batch: number): string {
  lastName = Math.max(Date.now(), lastName + 1000)
  const local = new Date(lastName - new Date(lastName).getTimezoneOffset() * 60_000)
  return `${local.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')}-${batch}`
}

function aboutOf({ id }: Submission) {
  const { UserID, company_bnum } = relayAccount()
  return { submitID: id, claimType: 'oxygen', UserID, company_bnum }
}

async function submit(submission: Submission): Promise<string> {
  const { id, kind, jobs } = submission
  const papers = jobs.map(({ paper }) => paper)
  const about = { ...aboutOf(submission), forceIssue: false } as const
  try {
    const reply =
      kind === 'taxInvoice'
        ? await ask(
            'POST /popbill/taxinvoice/bulkSubmit',
            { ...about, invoices: papers as BulkTaxInvoice[] },
            silent,
          )
        : await ask(
            'POST /popbill/cashbill/bulkSubmit',
            { ...about, cashReceipts: papers as BulkCashReceipt[] },
            silent,
          )
    return reply.data?.submitID || id
  } catch (error) {
    // It may have arrived: the result tells.
    if (isOutcomeUnknown(error)) return id
    throw error
  }
}

function askResult(submission: Submission) {
  const { kind, jobs } = submission
  const papers = jobs.map(({ paper }) => paper)
  const about = aboutOf(submission)
  return kind === 'taxInvoice'
    ? ask(
        'POST /popbill/taxinvoice/processBulkResult',
        { ...about, documents: papers as BulkTaxInvoice[] },
        silent,
      )
    : ask(
        'POST /popbill/cashbill/processBulkResult',
        { ...about, documents: papers as BulkCashReceipt[] },
        silent,
      )
}
type Result = Awaited<ReturnType<typeof askResult>>

const ASKS = 60
const FAILURES_IN_A_ROW = 5
const pauseAfter = (asked: number) => (asked <= 15 ? 2000 : asked <= 30 ? 3000 : 5000)

async function awaitResult(batch: Submission, { wait, tell }: Pick<Steps, 'wait' | 'tell'>): Promise<Result> {
  let failures = 0
  await wait(3000)
  for (let asked = 1; asked <= ASKS; asked++) {
    tell(
      asked <= 3
        ? '팝빌에서 발행 처리 중입니다...'
        : asked <= 10
          ? '발행 결과를 확인하고 있습니다...'
          : '처리가 지연되고 있습니다. 잠시만 더 기다려주세요...',
    )
    try {
      const result = await askResult(batch)
      if (!result.processing) return result
      failures = 0
    } catch (error) {
      if (++failures === FAILURES_IN_A_ROW) {
        const reason = failureReason(error, (error as Error).message)
        throw new Error(`결과 조회가 ${failures}회 연속 실패했습니다: ${reason}`, { cause: error })
      }
    }
    await wait(pauseAfter(asked))
  }
  throw new Error('대량 발행 처리 시간 초과. 잠시 후 "결과 조회" 버튼으로 확인해주세요.')
}

const storedFrom = ({ row, key }: Job, record: RelayDocument): StoredDocument => {
  const { number, date, amount } = storedOf(record)
  return { key, number, date: date || row.writeDate, amount: amount || amountsOf(row).total }
}

interface Settled {
  issued: Job[]
  /** Another computer has sent the same document first. */
  existing: Job[]
}

/**
 * Writes the numbers into the rows. Of documents that the result does not tell of, the relay itself knows whether they exist.
 */
async function settle({ kind, jobs }: Submission, result?: Result): Promise<Settled> {
  const told = new Map((result?.data?.results ?? []).map((one: BulkDocumentResult) => [listKeyOf(one), one]))
  const isTold = ({ key }: Job) => Boolean(told.get(key) && storedOf(told.get(key)!).number)
  const open = jobs.filter((job) => !isTold(job))
  const listed = open.length
    ? await listDocuments(
        kind,
        open.map(({ key }) => key),
      )
    : []
  const found = new Map(listed.map((record) => [listKeyOf(record), record]))
  const areNoted = (result?.savedCount ?? 0) >= jobs.length - open.length
  const inTurn = createLimiter()
  const done = await Promise.all(
    jobs.map((job) =>
      inTurn(async () => {
        const { row, slot, key } = job
        const record = isTold(job) ? told.get(key)! : found.get(key)
        if (!record) {
          // The relay has ended with it, and said no.
          if (told.has(key)) await releaseKey(row.of, slot, key)
          return []
        }
        if (isCancelled(record)) {
          await forgetDocument({ of: row.of, slot, key, number: '', date: '', amount: 0 })
          return []
        }
        const stored = storedFrom(job, record)
        row.issued[slot] = { ...stored, part: row.part }
        if (!isTold(job) || !areNoted) await noteSurely(row.of, slot, stored)
        return [job]
      }),
    ),
  )
  const isOthers = (job: Job) => told.has(job.key) && !isTold(job)
  const all = done.flat()
  return { issued: all.filter((job) => !isOthers(job)), existing: all.filter(isOthers) }
}

/** Asks once more what became of a submission, and writes it down. */
export async function collect(submission: Submission): Promise<void> {
  const result = await askResult(submission).catch(() => undefined)
  await settle(submission, result?.processing ? undefined : result)
}

interface Steps {
  wait: (milliseconds: number) => Promise<unknown>
  tell: (text: string) => void
  /** Hears of what is handed in, before it is. */
  note: (submission: Submission) => void
}

/**
 * Issues a document for each row, a hundred at a time. However often it is called for a claim, from wherever, there is
 * one document: what exists is asked first, and what was begun goes on under its key. Rejects never; a fault ends the run
 * and stands in the outcome.
 */
export async function issueRows(
  rows: readonly BulkRow[],
  settings: BulkSettings,
  { wait = pause, tell = () => {}, note = () => {} }: Partial<Steps> = {},
): Promise<BulkOutcome> {
  const outcome: BulkOutcome = { issued: 0, existing: 0, failures: [], unsent: 0 }
  const fail = ({ claim }: BulkRow, reason: string) => void outcome.failures.push(`${claim.name}: ${reason}`)
  try {
    for (let start = 0; start < rows.length; start += AT_ONCE) {
      await issueBatch(rows.slice(start, start + AT_ONCE), start)
    }
  } catch (error) {
    console.error('대량 발행 실패:', (error as Error).message)
    outcome.fault = failureReason(error, (error as Error).message || '대량 발행 중 오류가 발생했습니다.')
  }
  return outcome

  async function issueBatch(batch: readonly BulkRow[], start: number): Promise<void> {
    const [{ kind }] = batch
    const place = `전체 ${rows.length.toLocaleString()}건 중 ${start + 1}~${start + batch.length}번째\n`
    const tellHere = (text: string) => tell(rows.length > AT_ONCE ? place + text : text)
    tellHere('이미 발행된 문서가 있는지 확인하고 있습니다.')
    const keys = await newKeys(kind, batch)
    const inTurn = createLimiter(25)
    const prepared = await Promise.all(
      batch.map((row, at) =>
        inTurn(async () => {
          try {
            const job = await prepare(row, keys[at], settings)
            if (!job) outcome.existing++
            return job ?? []
          } catch (error) {
            fail(row, issuingFault(error, '발행 여부를 확인하지 못해 보내지 않았습니다.'))
            return []
          }
        }),
      ),
    )
    const jobs = prepared.flat()
    if (!jobs.length) return
    const number = start / AT_ONCE + 1
    const submission: Submission = { id: nameOf(number), kind, jobs }
    note(submission)
    tellHere('팝빌에 접수하고 있습니다.')
    let result: Result | undefined
    let fault: unknown
    try {
      submission.id = await submit(submission).catch(async () => {
        const keys = jobs.map(({ key }) => key)
        // The browser sends a second time when a connection breaks, and is refused then.
        if ((await listDocuments(kind, keys)).length) return submission.id
        // Another computer can have taken the same name in the same second.
        submission.id = nameOf(number)
        return submit(submission)
      })
      tellHere(`${jobs.length}건 접수 완료! 팝빌에서 처리 중입니다.\n발행 결과를 기다리고 있습니다.`)
      result = await awaitResult(submission, { wait, tell: tellHere })
    } catch (error) {
      fault = error
    }
    const { issued, existing } = await settle(submission, result).catch((error: unknown) => {
      throw fault ?? error
    })
    outcome.issued += issued.length
    outcome.existing += existing.length
    if (kind === 'taxInvoice') await send(issued, tellHere)
    const failed = jobs.filter((job) => !issued.includes(job) && !existing.includes(job))
    if (fault && failed.length) throw fault
    const reasons = (result?.failedResults ?? []).map(({ message }) => message ?? '')
    failed.forEach(({ row, key }, at) => {
      const own = result?.data?.results?.find((one) => listKeyOf(one) === key)?.message
      fail(row, own || reasons[at] || '팝빌에서 발행되지 않았습니다.')
    })
  }

  async function send(jobs: readonly Job[], tellHere: Steps['tell']): Promise<void> {
    for (const [at, job] of jobs.entries()) {
      tellHere(`국세청에 전송하고 있습니다. (${at + 1} / ${jobs.length})`)
      await wait(1000)
      await sendToTaxOffice(job, '국세청 즉시 전송(대량발행)').catch((error: Error) => {
        console.error('[NTS] 전송 실패:', error.message)
        outcome.unsent++
      })
    }
  }
}
