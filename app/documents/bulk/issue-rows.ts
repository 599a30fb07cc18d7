import { failureReason, pause } from '@/core'
import { keyOfRecord, sendToTaxOffice } from '../issuing'
import type { BulkSettings } from './bulk-paper'
import type { BulkRow } from './bulk-rows'
import { BATCH_SIZE, reserveJobs, type Job } from './reserve-jobs'
import {
  awaitResult,
  createSubmissionId,
  saveResult,
  submit,
  type Steps,
  type Submission,
  type SubmissionResult,
} from './submission'

export interface BulkOutcome {
  issued: number
  /** Issued by an earlier run or by another computer. */
  existing: number
  /** "name: reason" */
  failures: string[]
  /** Invoices that could not be sent to the tax office at once. The relay sends them at midnight. */
  unsent: number
  /** Why the run ended early. */
  fault?: string
}

interface RunSteps extends Steps {
  /** Called before each submission. */
  onSubmit: (submission: Submission) => void
}

/**
 * Issues one document for each row, in batches. Repeated and simultaneous calls create no second document: existing ones are
 * looked up first, and interrupted ones resume with their key. Never rejects: an error ends the run and is in the outcome.
 */
export async function issueRows(
  rows: readonly BulkRow[],
  settings: BulkSettings,
  { wait = pause, onProgress = () => {}, onSubmit = () => {} }: Partial<RunSteps> = {},
): Promise<BulkOutcome> {
  const outcome: BulkOutcome = { issued: 0, existing: 0, failures: [], unsent: 0 }
  const addFailure = ({ claim }: BulkRow, reason: string) =>
    void outcome.failures.push(`${claim.name}: ${reason}`)
  try {
    for (let start = 0; start < rows.length; start += BATCH_SIZE) {
      await issueBatch(rows.slice(start, start + BATCH_SIZE), start)
    }
  } catch (error) {
    console.error('대량 발행 실패:', (error as Error).message)
    outcome.fault = failureReason(error, (error as Error).message || '대량 발행 중 오류가 발생했습니다.')
  }
  return outcome

  async function issueBatch(batch: readonly BulkRow[], start: number): Promise<void> {
    const position = `전체 ${rows.length.toLocaleString()}건 중 ${start + 1}~${start + batch.length}번째\n`
    const showStep = (text: string) => onProgress(rows.length > BATCH_SIZE ? position + text : text)
    showStep('이미 발행된 문서가 있는지 확인하고 있습니다.')
    const { jobs, ...reserved } = await reserveJobs(batch, settings)
    outcome.existing += reserved.existing
    reserved.failures.forEach(({ row, reason }) => addFailure(row, reason))
    if (!jobs.length) return

    const [{ kind }] = batch
    const number = start / BATCH_SIZE + 1
    const submission: Submission = { id: createSubmissionId(number), kind, jobs }
    onSubmit(submission)
    showStep('팝빌에 접수하고 있습니다.')
    let result: SubmissionResult | undefined
    let fault: unknown
    try {
      await submit(submission, number)
      showStep(`${jobs.length}건 접수 완료! 팝빌에서 처리 중입니다.\n발행 결과를 기다리고 있습니다.`)
      result = await awaitResult(submission, { wait, onProgress: showStep })
    } catch (error) {
      fault = error
    }
    const { issued, existing } = await saveResult(submission, result).catch((error: unknown) => {
      throw fault ?? error
    })
    outcome.issued += issued.length
    outcome.existing += existing.length
    if (kind === 'taxInvoice') await sendInvoices(issued, showStep)

    const failed = jobs.filter((job) => !issued.includes(job) && !existing.includes(job))
    if (fault && failed.length) throw fault
    failed.forEach(({ row, key }, at) => {
      const own = result?.data?.results?.find((one) => keyOfRecord(one) === key)?.message
      addFailure(row, own || result?.failedResults?.[at]?.message || '팝빌에서 발행되지 않았습니다.')
    })
  }

  async function sendInvoices(jobs: readonly Job[], showStep: Steps['onProgress']): Promise<void> {
    for (const [at, job] of jobs.entries()) {
      showStep(`국세청에 전송하고 있습니다. (${at + 1} / ${jobs.length})`)
      await wait(1000)
      await sendToTaxOffice(job, '국세청 즉시 전송(대량발행)').catch((error: Error) => {
        console.error('[NTS] 전송 실패:', error.message)
        outcome.unsent++
      })
    }
  }
}
