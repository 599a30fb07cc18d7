/*
 * Sends a batch of reserved documents to the relay, polls until it has processed them, and stores
 * the outcome in rows and claims. A submission goes through submit, awaitResult and saveResult in
 * that order, and its id ties the first two together. That id can change while submitting, so
 * later steps must read it from the same object. What the result doesn't settle is looked up at
 * the relay by the documents' keys.
 */
import type { BulkCashReceipt, BulkTaxInvoice, RelayDocument } from '@bridge/server'
import { ask, createLimiter, failureReason, isOutcomeUnknown } from '@/core'
import { isCancelled, keyOfRecord, listDocuments, parseRecord, relayAccount, saveWithRetry } from '../issuing'
import { clearDocument, releaseKey } from '../issuing/records'
import { amountsOf, type BulkKind } from './bulk-rows'
import type { Job } from './reserve-jobs'

/** Documents that the relay receives in one request. */
export interface Submission {
  id: string
  kind: BulkKind
  jobs: Job[]
}

const silent = { silent: true }
const keysOf = (jobs: readonly Job[]) => jobs.map(({ key }) => key)

let lastTime = 0
/** Such as "20260121-111811-1", in local time. Unique on this computer. */
export function createSubmissionId(batch: number): string {
  // Ids show whole seconds, so each call moves at least one second past the last one. Two calls
  // within 11:18:11 give 111811 and 111812.
  lastTime = Math.max(Date.now(), lastTime + 1000)
  // toISOString prints UTC, so the offset is applied first. At UTC+9 the offset is -540 minutes,
  // and subtracting it adds nine hours.
  const local = new Date(lastTime - new Date(lastTime).getTimezoneOffset() * 60_000)
  return `${local.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')}-${batch}`
}

function identify({ id }: Submission) {
  const { UserID, company_bnum } = relayAccount()
  return { submitID: id, claimType: 'oxygen', UserID, company_bnum }
}

async function submitOnce(submission: Submission): Promise<void> {
  const { kind, jobs } = submission
  const papers = jobs.map(({ paper }) => paper)
  const request = { ...identify(submission), forceIssue: false } as const
  const submitPapers = {
    taxInvoice: () =>
      ask(
        'POST /popbill/taxinvoice/bulkSubmit',
        { ...request, invoices: papers as BulkTaxInvoice[] },
        silent,
      ),
    cashReceipt: () =>
      ask(
        'POST /popbill/cashbill/bulkSubmit',
        { ...request, cashReceipts: papers as BulkCashReceipt[] },
        silent,
      ),
  }
  try {
    const { data } = await submitPapers[kind]()
    submission.id = data?.submitID || submission.id
  } catch (error) {
    // The relay may have received it: the result will show.
    if (!isOutcomeUnknown(error)) throw error
  }
}

/**
 * Sends the batch and tries once more with a new id if the first attempt was clearly refused.
 * Before that it lists the batch's keys: one hit is enough to treat the batch as received. If the
 * second attempt is refused too, the error reaches the caller.
 */
export async function submit(submission: Submission, batch: number): Promise<void> {
  try {
    await submitOnce(submission)
  } catch {
    // The browser repeats a request after a broken connection, and the relay refuses the repeated one.
    if ((await listDocuments(submission.kind, keysOf(submission.jobs))).length) return
    // Another computer may have used the same id in the same second.
    submission.id = createSubmissionId(batch)
    await submitOnce(submission)
  }
}

function fetchResult(submission: Submission) {
  const { kind, jobs } = submission
  const papers = jobs.map(({ paper }) => paper)
  const request = identify(submission)
  return kind === 'taxInvoice'
    ? ask(
        'POST /popbill/taxinvoice/processBulkResult',
        { ...request, documents: papers as BulkTaxInvoice[] },
        silent,
      )
    : ask(
        'POST /popbill/cashbill/processBulkResult',
        { ...request, documents: papers as BulkCashReceipt[] },
        silent,
      )
}
export type SubmissionResult = Awaited<ReturnType<typeof fetchResult>>

const MAX_ATTEMPTS = 60
const MAX_FAILURES_IN_A_ROW = 5
/**
 * With the first three seconds, the waits add up to 3 + 15×2 + 15×3 + 30×5 = 228 seconds before
 * awaitResult gives up. Time spent in requests comes on top.
 */
const delayAfter = (attempt: number) => (attempt <= 15 ? 2000 : attempt <= 30 ? 3000 : 5000)

export interface Steps {
  wait: (milliseconds: number) => Promise<unknown>
  onProgress: (text: string) => void
}

export async function awaitResult(
  submission: Submission,
  { wait, onProgress }: Steps,
): Promise<SubmissionResult> {
  let failures = 0
  await wait(3000)
  for (let attempt = 1; attempt <= MAX_ATTEMPTS; attempt++) {
    onProgress(
      attempt <= 3
        ? '팝빌에서 발행 처리 중입니다...'
        : attempt <= 10
          ? '발행 결과를 확인하고 있습니다...'
          : '처리가 지연되고 있습니다. 잠시만 더 기다려주세요...',
    )
    try {
      const result = await fetchResult(submission)
      if (!result.processing) return result
      // Only failures without an answer in between count, so a short interruption doesn't end the
      // polling.
      failures = 0
    } catch (error) {
      if (++failures === MAX_FAILURES_IN_A_ROW) {
        const reason = failureReason(error, (error as Error).message)
        throw new Error(`결과 조회가 ${failures}회 연속 실패했습니다: ${reason}`, { cause: error })
      }
    }
    await wait(delayAfter(attempt))
  }
  throw new Error('대량 발행 처리 시간 초과. 잠시 후 "결과 조회" 버튼으로 확인해주세요.')
}

interface Saved {
  issued: Job[]
  /** Another computer has issued the same document first. */
  existing: Job[]
}

/** Saves the documents in rows and claims. Those without a number in the result are looked up at the relay. */
export async function saveResult({ kind, jobs }: Submission, result?: SubmissionResult): Promise<Saved> {
  const reported = new Map((result?.data?.results ?? []).map((one) => [keyOfRecord(one), one]))
  // A reported document without a number was not issued by this submission. It goes to the lookup,
  // as do keys that the result doesn't mention.
  const numbered = new Map([...reported].filter(([, one]) => parseRecord(one).number))
  const others = jobs.filter(({ key }) => !numbered.has(key))
  const listed = others.length ? await listDocuments(kind, keysOf(others)) : []
  const records = new Map<string, RelayDocument>([
    ...listed.map((record) => [keyOfRecord(record), record] as const),
    ...numbered,
  ])
  // With 100 jobs of which 98 have a number, a saved count of 98 means that the server has stored
  // those. Any lower count doesn't tell which are missing, so all 98 are saved again from here.
  const hasServerSaved = (result?.savedCount ?? 0) >= jobs.length - others.length

  async function save({ row, slot, key }: Job): Promise<boolean> {
    const record = records.get(key)
    if (!record) {
      // The relay has rejected the document.
      if (reported.has(key)) await releaseKey(row.of, slot, key)
      // A document that is neither reported nor listed keeps its key, because its outcome is still
      // open.
      return false
    }
    if (isCancelled(record)) {
      await clearDocument({ of: row.of, slot, key, number: '', date: '', amount: 0 })
      return false
    }
    const { number, date, amount } = parseRecord(record)
    const stored = { key, number, date: date || row.writeDate, amount: amount || amountsOf(row).total }
    row.issued[slot] = { ...stored, part: row.part }
    if (!numbered.has(key) || !hasServerSaved) await saveWithRetry(row.of, slot, stored)
    return true
  }
  const limit = createLimiter()
  const isSaved = await Promise.all(jobs.map((job) => limit(() => save(job))))
  const saved = jobs.filter((_, at) => isSaved[at])
  const isExisting = ({ key }: Job) => reported.has(key) && !numbered.has(key)
  return { issued: saved.filter((job) => !isExisting(job)), existing: saved.filter(isExisting) }
}

/** Fetches the result of an earlier submission again and saves it. */
export async function refreshResult(submission: Submission): Promise<void> {
  // A failed or unfinished result is passed on as undefined. Then nothing counts as rejected, no
  // key is released, and only documents found at the relay are saved.
  const result = await fetchResult(submission).catch(() => undefined)
  await saveResult(submission, result?.processing ? undefined : result)
}
