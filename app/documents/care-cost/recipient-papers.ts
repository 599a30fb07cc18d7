/*
 * Builds one PDF for many recipients in three stages: it reads the data of each, renders all claim
 * forms and contracts together, then sorts the pages and attachments by recipient. The stages
 * write to one shared result, so an ordinary failure becomes a name or a message there and the
 * others go on. An error that isReported recognises is rethrown instead and ends the whole run.
 * The pages follow the order of `recipients`, whichever request finishes first.
 */
import type { BasicRecipient } from '@bridge/server'
import { createLimiter, failureReason, isReported, type RunOutcome } from '@/core'
import { makePapers, readSignature } from '@/shell/papers'
import type { IssuedDocument } from '../issuing'
import { NO_ACCOUNT } from '../contracts/standard/standard-contract'
import { joinPdfs } from '../paper-set'
import { createClaimPaper, createContract, recipientFields } from './claim-paper'
import { createRecipientClaim, describeUnusedDays, readRounds } from './recipient-claim'
import RecipientPapersView, { type RecipientPapers } from './RecipientPapers.vue'
import { createInvoicePdf, readInvoices } from './useTaxInvoices'

export type RecipientPaper = 'claim' | 'contract' | 'taxInvoice'

interface Prepared {
  recipient: BasicRecipient
  papers: RecipientPapers
  invoices: IssuedDocument[]
}

interface ManyPapers {
  /** Null if there are no pages. */
  pdf: File | null
  /**
   * `done` counts recipients with at least one part in the PDF whose forms and files of `more` are
   * complete. A missing tax invoice doesn't lower it.
   */
  outcome: RunOutcome
  /** Names of recipients whose forms have blanks because nothing is known of them. */
  withoutOrder: string[]
  withoutClaim: string[]
  /** Names of recipients without a tax invoice, and of those whose invoice could not be read. */
  withoutInvoice: string[]
  /**
   * Filled when the list of invoices can't be read and when their PDF can't be made. Nobody is
   * named for both reasons, because a failed read leaves no invoices to convert.
   */
  failedInvoices: string[]
}

/**
 * The documents of many basic recipients as one PDF: for each one the claim form, contract and tax invoices, then the files
 * of `more`, such as the prescription. The result names recipients whose documents are missing.
 */
export async function makeRecipientPapers(
  fileName: string,
  recipients: readonly BasicRecipient[],
  wanted: readonly RecipientPaper[],
  more: (recipient: BasicRecipient) => Promise<File[]> = async () => [],
): Promise<ManyPapers> {
  const result: ManyPapers = {
    pdf: null,
    outcome: { total: recipients.length, done: 0, notes: [], failures: [] },
    withoutOrder: [],
    withoutClaim: [],
    withoutInvoice: [],
    failedInvoices: [],
  }
  const { outcome } = result
  const nameOf = (recipient: BasicRecipient) => recipient.patient_name ?? ''

  // Returns null after recording an ordinary failure, which drops the recipient from the later
  // stages.
  async function prepare(recipient: BasicRecipient): Promise<Prepared | null> {
    const name = nameOf(recipient)
    try {
      const { known, returnedOn } = await readRounds(recipient)
      // No round is chosen here, so the periods come from the latest round of each device.
      const claim = createRecipientClaim(recipient, known)
      const unused = describeUnusedDays(claim, returnedOn)
      // Gaps in the claim show only on the claim form and the contract, so a run for tax invoices
      // alone reports none of them.
      if (wanted.includes('claim') || wanted.includes('contract')) {
        if (!recipient.order_id) result.withoutOrder.push(name)
        else if (!claim.claimId) result.withoutClaim.push(name)
        if (unused) outcome.notes.push(`${name}: ${unused}`)
      }
      // Has its own catch because the outer one would drop the recipient entirely; an empty
      // signature still allows all papers.
      const signature = await readSignature(claim.patient).catch((error) => {
        if (isReported(error)) throw error
        outcome.notes.push(`${name}: 서명을 불러오지 못해 서명 없이 만들었습니다.`)
        return ''
      })
      // A missing order becomes 0 or NaN and then null, for which readInvoices returns an empty
      // list without a request.
      const of = { orderId: Number(recipient.order_id) || null, claimId: claim.claimId }
      // Null means that the read failed, an empty list that there are no invoices or none are
      // wanted. The two checks below depend on this difference.
      const invoices = wanted.includes('taxInvoice')
        ? await readInvoices(of).catch((error) => {
            if (isReported(error)) throw error
            return null
          })
        : []
      if (!invoices) result.failedInvoices.push(name)
      else if (wanted.includes('taxInvoice') && !invoices.length) result.withoutInvoice.push(name)
      const papers: RecipientPapers = {
        name,
        claim: wanted.includes('claim') ? { ...createClaimPaper(claim, recipient), signature } : null,
        contract: wanted.includes('contract') ? { ...createContract(claim, recipient), signature } : null,
        fields: recipientFields(recipient),
      }
      return { recipient, papers, invoices: invoices ?? [] }
    } catch (error) {
      if (isReported(error)) throw error
      outcome.failures.push(`${name}: ${failureReason(error, '청구 정보를 불러오지 못했습니다.')}`)
      return null
    }
  }
  const limit = createLimiter(6)
  const read = await Promise.all(recipients.map((recipient) => limit(() => prepare(recipient))))
  // From here on, positions refer to `prepared`, not to `recipients`; `attached` has the same
  // positions.
  const prepared = read.filter((one) => one !== null)
  // One note for the whole run, however many recipients are to be paid through the company's
  // account.
  if (prepared.some(({ papers: { claim } }) => claim?.payee === '2' && !claim.companyAccount.number))
    outcome.notes.push(NO_ACCOUNT)

  // The relay's pages take seconds to load. Several load at a time, while the forms are rendered.
  const attached = prepared.map(({ recipient, invoices }) =>
    limit(() =>
      Promise.allSettled([invoices.length ? createInvoicePdf(fileName, invoices) : null, more(recipient)]),
    ),
  )
  // These must be the same objects as in `prepared`, not copies, since `own.made.includes(papers)`
  // compares by identity.
  const forms = prepared.map(({ papers }) => papers).filter(({ claim, contract }) => claim || contract)
  const own = forms.length
    ? await makePapers(fileName, RecipientPapersView, forms, ({ name }) => name)
    : { pdf: null, made: [] as RecipientPapers[], outcome: null }
  outcome.failures.push(...(own.outcome?.failures ?? []))

  const parts: { pdf: Blob; pages?: number[] }[] = []
  // Number of the last page used in the PDF of the forms, counted from 1. Each form takes one page
  // and recipients whose forms failed take none: with two forms each for A, B and C and a failure
  // of B, A gets pages 1 and 2 and C gets 3 and 4.
  let page = 0
  for (const [at, { papers }] of prepared.entries()) {
    const before = parts.length
    const ownPapers = [papers.claim, papers.contract].filter(Boolean)
    const pages = own.made.includes(papers) ? ownPapers : []
    if (pages.length) parts.push({ pdf: own.pdf!, pages: pages.map(() => ++page) })
    let isComplete = pages.length === ownPapers.length
    // These promises have been running since before the forms were rendered. Thanks to allSettled,
    // a failed invoice doesn't discard the files of `more`, or the reverse.
    const [invoice, others] = await attached[at]
    for (const { reason } of [invoice, others].filter((one) => one.status === 'rejected'))
      if (isReported(reason)) throw reason
    if (invoice.status === 'rejected') {
      console.error('세금계산서 PDF 변환 실패:', (invoice.reason as Error).message)
      result.failedInvoices.push(papers.name)
    } else if (invoice.value) parts.push({ pdf: invoice.value })
    if (others.status === 'rejected') {
      isComplete = false
      const reason = failureReason(others.reason, '첨부 서류를 불러오지 못했습니다.')
      outcome.failures.push(`${papers.name}: ${reason}`)
    } else parts.push(...others.value.map((pdf) => ({ pdf })))
    // The comparison with `before` leaves out recipients who had nothing to print, for instance
    // when only invoices are wanted and none exist.
    if (parts.length > before && isComplete) outcome.done++
  }
  // Nothing else was added, so the PDF of the forms is complete.
  const isOwn = parts.every(({ pdf }) => pdf === own.pdf)
  // `isOwn` is also true for an empty list, so the length is checked first and `pdf` stays null
  // without pages.
  if (parts.length) result.pdf = isOwn ? own.pdf : await joinPdfs(fileName, parts)
  return result
}
