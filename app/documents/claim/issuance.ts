/*
 * Holds the reactive state behind the screen that issues a claim's documents, and the functions
 * that change it. Creating it starts a load that reads the claim facts and the issued documents
 * together, then fills the invoice, its lines and the receipt. Open lines are derived from the
 * form's lines and the issued invoices, so recording or removing a document changes what can still
 * be invoiced and which totals are shown. The operations in issue-documents set the running marker
 * and hand their results back through addDocument. Components share one instance through provide
 * and inject.
 */
import { computed, inject, provide, reactive, type InjectionKey } from 'vue'
import type { DocumentClaimType } from '@bridge/server'
import { KIND_OF } from '@/claims'
import { failureReason } from '@/core'
import { today } from '@/core/text/today'
import type { OxygenKind } from '@/core/order/insured-share'
import {
  enterAmount,
  issuedDocuments,
  partOfInvoice,
  sumOf,
  type Amounts,
  type DocumentOwner,
  type DocumentSlot,
  type IssuedDocument,
} from '../issuing'
import { readClaimFacts, type ClaimFacts } from './claim-facts'
import {
  applyTaxType,
  createInvoiceLines,
  createLine,
  enterSum,
  writeDateOf,
  type InvoiceLine,
} from './invoice-lines'
import { blankInvoice, blankReceipt, FOREIGNER_NUMBER } from './invoice-paper'
import type { DocumentNews } from './issue-documents'
import { linesOfInvoice, openLines } from './issued-lines'

/** The running operation, shown by its button. */
export type Running =
  'combined' | 'split' | 'single' | 'invoice1' | 'invoice2' | 'receipt' | 'cancel' | 'revoke'

/** State of a claim's tax invoices and cash receipt: issued documents, and the form for new ones. */
export function createIssuance(
  orderId: number,
  claimType: DocumentClaimType,
  claimId: number,
  /** Called for each document at the end of an operation. */
  report: (news: DocumentNews) => void,
  /** Used if neither the claim nor the client has one. */
  patientType = '',
) {
  const of: DocumentOwner = { orderId, claimType, claimId }
  // Form content as JSON, taken at the last load or issued document. It is compared as text, so
  // undoing an edit by hand makes the form untouched again.
  let unchanged = ''
  const content = () => JSON.stringify([state.invoice, state.lines, state.receipt])
  const markUnchanged = () => void (unchanged = content())

  // The computed getters refer to state itself. This works because a getter runs only when it is
  // read, after this assignment.
  const state = reactive({
    of,
    report,
    phase: 'loading' as 'loading' | 'ready' | 'failed',
    fault: '',
    facts: null as ClaimFacts | null,
    /** False if the issued documents couldn't be read. They are then read again before issuing. */
    isHistoryKnown: false,
    documents: [] as IssuedDocument[],
    running: null as Running | null,
    invoice: blankInvoice(null, today.value),
    lines: [] as InvoiceLine[],
    receipt: blankReceipt(null),
    invoices: computed((): IssuedDocument[] =>
      (['taxInvoice', 'taxInvoice2'] as const).flatMap((slot) => state.documentIn(slot) ?? []),
    ),
    open: computed((): InvoiceLine[] => openLines(state.lines, state.invoices)),
    totals: computed((): Amounts =>
      sumOf(state.open.length ? state.open : state.invoices.flatMap(linesOfInvoice)),
    ),
    /** A home and a portable device can be on one invoice or on two. */
    isSplit: computed((): boolean => {
      const sides = state.facts?.lines.map(({ side }) => side) ?? []
      // A line without a side counts for neither device: home and null give false, home and mobile
      // give true.
      return sides.includes('home') && sides.includes('mobile')
    }),
    isSingle: computed((): boolean => claimType !== 'oxygen' || state.facts?.lines.length === 1),
    /** Devices that the order lacks. */
    filledIn: computed((): string =>
      (state.facts?.lines ?? []).flatMap(({ line, side }) => (!line && side ? KIND_OF[side] : [])).join('·'),
    ),
    documentIn: (slot: DocumentSlot): IssuedDocument | undefined =>
      state.documents.find((document) => document.slot === slot),
    // Null means either an empty slot or an invoice that partOfInvoice assigns to no single
    // device. Callers that must tell these apart check documentIn first.
    kindIn: (slot: DocumentSlot): OxygenKind | null => {
      const document = state.documentIn(slot)
      return document ? partOfInvoice(document) : null
    },
    isTouched: (): boolean => state.phase === 'ready' && content() !== unchanged,
    load,
    readHistory,
    addDocument,
    removeDocument,
    setTaxType,
    setInvoiceeType,
    setTotal,
    setReceipt,
    setTaxation,
    addLine: (): void => void state.lines.push(createLine({ date: state.invoice.writeDate, isAdded: true })),
    removeLine: (line: InvoiceLine): void => void state.lines.splice(state.lines.indexOf(line), 1),
  })

  // Errors end here, so callers must look at isHistoryKnown instead of catching. After a failure
  // the documents of the previous read stay in place.
  async function readHistory(): Promise<void> {
    state.isHistoryKnown = false
    try {
      state.documents = await issuedDocuments(of)
      state.isHistoryKnown = true
    } catch (error) {
      console.error('발행 내역 로드 실패:', (error as Error).message)
    }
  }

  async function load(): Promise<void> {
    state.phase = 'loading'
    try {
      // As readHistory handles its own errors, an unreadable history doesn't keep the form from
      // opening; unreadable claim facts do.
      const [facts] = await Promise.all([readClaimFacts(orderId, claimType, claimId), readHistory()])
      facts.patientType ||= patientType
      state.facts = facts
      state.invoice = blankInvoice(facts, writeDateOf(facts, today.value))
      state.lines = createInvoiceLines(facts, today.value)
      state.receipt = blankReceipt(facts)
      // Taken once all three parts are filled and before the phase turns ready, so a fresh form
      // doesn't count as touched.
      markUnchanged()
      state.phase = 'ready'
    } catch (error) {
      console.error('발행 정보 로드 실패:', (error as Error).message)
      state.fault = failureReason(error, '')
      state.phase = 'failed'
    }
  }

  function removeDocument({ slot }: IssuedDocument): void {
    state.documents = state.documents.filter((document) => document.slot !== slot)
  }
  /** Removes lines that the user had added and that are sent now. */
  function addDocument(document: IssuedDocument, sent: readonly InvoiceLine[] = []): void {
    // Clears the slot first, so that the new document replaces a former one instead of standing
    // beside it.
    removeDocument(document)
    state.documents.push(document)
    state.lines = state.lines.filter((line) => !line.isAdded || !sent.includes(line))
    // The new baseline also includes edits that weren't sent, so isTouched is false until the next
    // edit.
    markUnchanged()
  }

  function setTaxType(taxType: string): void {
    state.invoice.taxType = taxType
    // Lines on an issued invoice are left as they are.
    state.open.forEach((line) => applyTaxType(line, taxType))
  }
  function setInvoiceeType(type: string): void {
    // A type without an entry here clears the number, so that the one of the former type doesn't
    // remain.
    const numbers: Record<string, string> = {
      외국인: FOREIGNER_NUMBER,
      개인: state.facts?.residentNumber ?? '',
    }
    Object.assign(state.invoice, { invoiceeType: type, invoiceeCorpNum: numbers[type] ?? '' })
  }
  function setTotal(part: keyof Amounts, typed: number): void {
    enterSum(state.open, part, typed, state.invoice.taxType)
  }
  function setReceipt(part: keyof Amounts, typed: number): void {
    enterAmount(state.receipt, part, typed, state.receipt.taxationType)
  }
  function setTaxation(type: string): void {
    state.receipt.taxationType = type
    // Enters the current total again, so that the amounts follow the new type. setReceipt reads
    // the type from the state, which is why it is assigned first.
    setReceipt('total', state.receipt.total)
  }

  // Not awaited: the caller gets the state at once, still in the phase "loading".
  void load()
  return state
}
export type Issuance = ReturnType<typeof createIssuance>

const key: InjectionKey<Issuance> = Symbol('issuance')
export const provideIssuance = (issuance: Issuance) => provide(key, issuance)
/**
 * Needs provideIssuance in an ancestor component; without it inject yields undefined despite the
 * return type.
 */
export const useIssuance = (): Issuance => inject(key)!
