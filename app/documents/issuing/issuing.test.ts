// @vitest-environment happy-dom
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { NextResponse } from '../../../server/engine'
import { startForTest, type TestServer } from '../../../server/testing/server'
import { $globalState, isOutcomeUnknown } from '@/core'
import {
  cancelDocument,
  issueDocument,
  issuedDocuments,
  issuingErrorText,
  otherDocuments,
  sendToTaxOffice,
  type DocumentOwner,
  type Papers,
} from './'
import { reserveKey } from './issue-document'

declare const window: Window & { happyDOM: { setURL(url: string): void } }
let server: TestServer
beforeAll(async () => {
  // One server runs for the whole file, so its journal and records grow from test to test.
  server = await startForTest()
  // Gives the simulated page the server's address as its own.
  window.happyDOM.setURL(server.url)
  window.corvantaSettings = { serverOrigin: server.url, brandSite: '', imageStorage: '' }
  localStorage.setItem('token', await server.token('admin'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
// `server` is still undefined if the start failed.
afterAll(() => server?.close())

let of: DocumentOwner
// Each test gets a new order and claim, so keys left pending by one test can't block the next. The
// login is reset too, because one test switches to the demo login.
beforeEach(() => {
  Object.assign($globalState, {
    id: 'admin',
    company_key: 43,
    company_bnum: '2148700115',
    popbill_id: 'hanbit',
  })
  const { records } = server.as()
  const order = records.add('orders', { name: '김하늘' })
  const claim = records.add('oxygen_claims', { order_id: order.num, name: '김하늘' })
  of = { orderId: order.num, claimType: 'oxygen', claimId: claim.num }
})

const invoice = {
  writeDate: '20260105',
  totalAmount: 108_000,
  detailList: [],
} as unknown as Papers['taxInvoice']
/**
 * The amounts add up: 10909 + 1091 = 12000, and 12000 / 1.1 rounds to 10909.
 */
const receipt = { totalAmount: '12000', supplyCost: '10909', tax: '1091' } as Papers['cashReceipt']
/**
 * Without `part`, the invoice is for all devices of the claim.
 */
const issue = () => issueDocument('taxInvoice', invoice, { of })
const respond = (on: string, next: NextResponse) => server.next(on, next)
const REGISTER = 'POST /popbill/taxinvoice/registIssueTaxInvoice'

/** New journal entries since the last call: "발행", "발행 취소" ... */
const sent = new Set<number>()
/**
 * Remembers the ids it has returned. A call whose result is unused therefore discards earlier
 * entries, and the next call shows only what happened since.
 */
function journal(): string[] {
  const entries = server.as().records.list('journal', {}, { sort: 'id' }) as { id: number; text: string }[]
  const fresh = entries.filter(({ id }) => !sent.has(id))
  fresh.forEach(({ id }) => sent.add(id))
  return fresh.map(({ text }) => text)
}
const claim = () => server.as().records.get('oxygen_claims', of.claimId)!

// The last case depends on timing. `reserveKey` stores the key first and then pauses for at least
// 300 ms. A refusal set up after 250 ms falls into that pause, so it hits the later request that
// saves the number, not the one that stores the key.
test.each<[string, () => void]>([
  ['a plain success', () => {}],
  ['a lost response', () => respond(REGISTER, { lost: true })],
  [
    'a number that comes later',
    () => respond(REGISTER, { reply: { data: { ntsConfirmNum: '', ntsconfirmNum: '' } } }),
  ],
  [
    'a claim that cannot be saved at first',
    () => setTimeout(() => respond('PUT /updateClaimDocumentInfo', { refused: 500 }), 250),
  ],
])('after %s and a retry, there is one invoice, and the claim has its number', async (_, provoke) => {
  journal()
  provoke()
  const first = await issue()
  expect(first).toMatchObject({
    outcome: 'issued',
    isSaved: true,
    document: { amount: 108_000, date: '2026-01-05' },
  })
  // The claim now has a number, so the second call returns the stored document without sending
  // anything.
  expect(await issue()).toMatchObject({ outcome: 'exists', document: { number: first.document.number } })
  expect(claim()).toMatchObject({ tax_invoice: first.document.number, mgt_key: first.document.key })
  expect(journal()).toEqual(['발행'])
})

test('two computers that issue at the same moment create one invoice', async () => {
  journal()
  // Both calls store a key, pause, and continue with the key that is stored by then. The relay
  // accepts that key once, so both end with the same number.
  const both = await Promise.all([issue(), issue()])
  expect(both[0].document.number).toBe(both[1].document.number)
  expect(journal()).toEqual(['발행'])
})

test('if the program ends between sending and saving, the document and its number are found later', async () => {
  // `sendWithKey` makes three attempts with a lookup after each. Losing three of both uses up
  // every attempt, and the error stays unknown although the relay has the invoice.
  journal()
  respond('GET /popbill/taxinvoice/getDetailInfo', { lost: true, times: 3 })
  respond(REGISTER, { lost: true, times: 3 })
  const error = await issue().catch((error: unknown) => error)
  expect([isOutcomeUnknown(error), claim().tax_invoice ?? '']).toEqual([true, ''])
  // The key was stored before sending, so reading the documents finds the invoice at the relay and
  // also fills in the claim's number.
  const [document] = await issuedDocuments(of)
  expect(document).toMatchObject({ slot: 'taxInvoice', number: expect.stringMatching(/^\d{24}$/) })
  expect(claim().tax_invoice).toBe(document.number)
  expect((await issue()).outcome).toBe('exists')
  expect(journal()).toEqual(['발행'])
})

test('nothing is issued while existing documents cannot be read, nor after a rejection', async () => {
  journal()
  respond('GET /checkDocumentIssuance', { refused: 500 })
  await expect(issue()).rejects.toThrow()
  respond(REGISTER, { refused: 400 })
  await expect(issue()).rejects.toThrow()
  // In the first case the error comes before a key is stored. In the second, the lookup confirms
  // that the relay has no such document, which makes the rejection a clear one.
  expect([journal(), await issuedDocuments(of)]).toEqual([[], []])
  expect((await issue()).outcome).toBe('issued')
})

test('the demo login can issue and cancel', async () => {
  $globalState.id = 'test'
  const { document } = await issue()
  expect((await cancelDocument(document)).outcome).toBe('cancelled')
})

/**
 * Only the mobile device uses the second slot. A block is recognized by the wording of
 * `pendingError`, and any other error counts as failed.
 */
const half = (part: 'home' | 'mobile' | null) =>
  issueDocument(part === 'mobile' ? 'taxInvoice2' : 'taxInvoice', invoice, { of, part }).then(
    ({ outcome }) => outcome,
    (error: Error) => (error.message.includes('먼저 시작') ? 'blocked' : 'failed'),
  )
// Each row runs in order on one claim. An invoice for all devices overlaps with both parts, but
// home and mobile don't overlap with each other. The part that was begun comes last, because its
// retry resumes the stored key and ends the pending state.
test.each<['home' | 'mobile' | null, ['home' | 'mobile' | null, string][]]>([
  [null, [['home', 'blocked'], ['mobile', 'blocked'], [null, 'issued']]], // prettier-ignore
  ['home', [[null, 'blocked'], ['mobile', 'issued'], ['home', 'issued']]], // prettier-ignore
  ['mobile', [[null, 'blocked'], ['home', 'issued'], ['mobile', 'issued']]], // prettier-ignore
])('a pending invoice (%s) blocks only invoices for the same devices', async (begun, then) => {
  // The requests fail with an unknown outcome.
  respond(REGISTER, { refused: 503, times: 3 })
  expect(await half(begun)).toBe('failed')
  // The part is compared along with the outcome so that a failure shows which step it was.
  for (const [part, outcome] of then) expect([part, await half(part)]).toEqual([part, outcome])
})

test('a clear rejection ends a pending invoice; without a lookup the outcome stays unknown', async () => {
  respond(REGISTER, { refused: 400 })
  // The lookup after the 400 finds nothing, so `issueDocument` releases the key and the mobile
  // invoice is no longer blocked.
  expect([await half(null), await half('mobile')]).toEqual(['failed', 'issued'])
  respond(REGISTER, { refused: 400 })
  respond('GET /popbill/taxinvoice/getDetailInfo', { refused: 503 })
  // The same 400 is not clear here: the failed lookup leaves open whether the key was rejected
  // because it is already taken.
  const error = await issueDocument('taxInvoice', invoice, { of, part: 'home' }).catch((one: Error) => one)
  expect(issuingErrorText(error, '')).toContain('확인하지 못했습니다')
})

test('after a rejected lookup, the key of a pending invoice stays, and one invoice is issued', async () => {
  journal()
  const LOOK = 'GET /popbill/taxinvoice/getDetailInfo'
  respond(LOOK, { lost: true, times: 3 })
  respond(REGISTER, { lost: true, times: 3 })
  await expect(issue()).rejects.toThrow()
  respond(LOOK, { refused: 400 })
  // This call resumes the stored key and looks it up first. `checkRelay` turns the 400 into an
  // unknown outcome. Taken as a clear rejection, it would release the key, and the next call could
  // issue a second invoice.
  expect(issuingErrorText(await issue().catch((error: unknown) => error), '')).toContain(
    '확인하지 못했습니다',
  )
  expect((await issue()).outcome).toBe('exists')
  expect(journal()).toEqual(['발행'])
})

test('order and claim find each other’s documents, and invoices that remain at the tax office', async () => {
  const ofOrder = { orderId: of.orderId, claimType: 'oxygen' } as const
  // Counts what each side finds at the other: first the number seen from the claim, then the
  // number seen from the order.
  const others = async () =>
    (await Promise.all([of, ofOrder].map((one) => otherDocuments(one, 'taxInvoice', 'home')))).map(
      (texts) => texts.length,
    )
  expect(await others()).toEqual([0, 0])
  const { document } = await issueDocument('taxInvoice', invoice, { of, part: 'home' })
  expect(await others()).toEqual([0, 1])
  await issueDocument('taxInvoice', invoice, { of: ofOrder })
  expect(await others()).toEqual([1, 1])
  await sendToTaxOffice(document)
  await cancelDocument(document)
  // The cancelled invoice is gone from the claim but still valid, so the claim now counts it in
  // addition to the order's invoice: 1 + 1 = 2.
  expect(await others()).toEqual([2, 1])
  expect([await issuedDocuments(of), await otherDocuments(of, 'taxInvoice', 'mobile')]).toEqual([
    [],
    [expect.stringContaining('따로 발행한')],
  ])
  // Cancelling the next invoice doesn't remove the earlier one at the tax office.
  const next = await issueDocument('taxInvoice', invoice, { of, part: 'home' })
  await cancelDocument(next.document)
  expect(await others()).toEqual([2, 1])
})

test.each([
  ['claim', 'GET /popbill/taxinvoice/getDetailInfo'],
  ['order', 'POST /popbill/taxinvoice/getInfos'],
])(
  'the other side finds an invoice of the %s whose response was lost, and rejects while the relay is unreachable',
  async (owner, look) => {
    // The two sides are looked up with different requests, so each row names the one that has to
    // fail.
    const ofOrder = { orderId: of.orderId, claimType: 'oxygen' } as const
    const [one, other] = owner === 'claim' ? [of, ofOrder] : [ofOrder, of]
    respond('GET /popbill/taxinvoice/getDetailInfo', { lost: true, times: 3 })
    respond(REGISTER, { lost: true, times: 3 })
    await expect(issueDocument('taxInvoice', invoice, { of: one })).rejects.toThrow()
    respond(look, { refused: 503 })
    // An empty list would look as if nothing had been issued, so an unreachable relay has to cause
    // a rejection.
    await expect(otherDocuments(other, 'taxInvoice')).rejects.toThrow()
    expect(await otherDocuments(other, 'taxInvoice')).toEqual([expect.stringContaining('108,000원')])
  },
)

test('a bulk invoice that never arrived blocks others for ten minutes, although its key contains no time', async () => {
  // Stores a key without sending anything. It lacks the 13 digits of a usual key, so its age can't
  // be read from it.
  await reserveKey('taxInvoice', of, { newKey: () => 'TI20260105-1-000' })
  expect(await half('home')).toBe('blocked')
  // Only `Date` is faked, so the pauses in `reserveKey` still run on real timers. Eleven minutes
  // is just past the limit of ten.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 11 * 60_000 })
  expect(await half('home')).toBe('issued')
  vi.useRealTimers()
})

test('a rejected cancellation changes nothing; a cancelled document is removed and can be issued again', async () => {
  const { document } = await issue()
  const CANCEL = 'POST /popbill/taxinvoice/cancelIssue'
  respond(CANCEL, { refused: 500 })
  // After the error, `cancelDocument` asks the relay, which still has the invoice as valid, so the
  // error is passed on and the claim keeps its number.
  await expect(cancelDocument(document)).rejects.toThrow()
  expect(claim().tax_invoice).toBe(document.number)
  respond(CANCEL, { lost: true })
  // The response is lost, but the relay confirms the cancellation when asked, so the claim is
  // cleared.
  expect(await cancelDocument(document)).toEqual({ outcome: 'cancelled', isCleared: true })
  expect([claim().tax_invoice, claim().mgt_key]).toEqual(['', ''])
  journal()
  expect((await issue()).outcome).toBe('issued')
  expect(journal()).toEqual(['발행'])
})

test('an invoice at the tax office stays valid and is removed here; a receipt is revoked with its own amounts', async () => {
  const { document } = await issue()
  await sendToTaxOffice(document)
  expect(await cancelDocument(document)).toEqual({ outcome: 'reported', isCleared: true })
  const issued = await issueDocument('cashReceipt', receipt, { of })
  journal()
  respond('POST /popbill/cashbill/cancelIssue', { lost: true })
  // A revocation is a document of its own, and finding it at the relay proves the cancellation
  // despite the lost response.
  expect((await cancelDocument(issued.document)).outcome).toBe('cancelled')
  expect(claim()).toMatchObject({ cash_receipt: '', mgt_key2: '', tax_invoice: '' })
  expect(journal()).toEqual(['발행 취소'])
})

test.each<[string, 'cashReceipt' | 'statement', string, NextResponse]>([
  ['rejected', 'cashReceipt', 'POST /popbill/cashbill/registIssueCashReceipt', { refused: 400 }],
  ['lost', 'statement', 'POST /popbill/statement/registIssueStatement', { refused: 503, times: 3 }],
])('an order lists all its documents, even if the next one was %s at first', async (_, slot, on, next) => {
  const order = { orderId: of.orderId, claimType: 'oxygen' } as const
  // One paper serves both kinds: the receipt ignores `itemCode`, and the cast makes it fit either
  // type.
  const paper = { ...receipt, itemCode: '122' } as never
  await issueDocument(slot, paper, { of: order })
  // `none` collects surplus documents and is expected to be empty below.
  const [first, ...none] = await issuedDocuments(order)
  // `beside` stays at the first document on every call. The third call below therefore meets the
  // second document as one the user didn't ask to add to, and returns it as "exists".
  const again = () => issueDocument(slot, paper, { of: order, beside: [first] })
  respond(on, next)
  await expect(again()).rejects.toThrow()
  // The order already stores the key ending in -2, which has no document yet. The first one is
  // still found, because `previousKeys` derives its key from the stored one.
  expect([none, await issuedDocuments(order)]).toEqual([[], [first]])
  journal()
  // Keys of an order are not released after a rejection, so in both cases the retry resumes the
  // key ending in -2.
  const [second, third] = [await again(), await again()]
  expect([second.outcome, third.outcome]).toEqual(['issued', 'exists'])
  expect([claim().cash_receipt ?? '', journal()]).toEqual(['', ['발행']])
  const { key } = second.document
  expect([key, await issuedDocuments(order)]).toEqual([
    `${first.key}-2`,
    [expect.objectContaining({ key }), first],
  ])
  // Now both documents are named in `beside`, so a third is issued and the counter moves on to -3.
  await issueDocument(slot, paper, { of: order, beside: await issuedDocuments(order) })
  expect((await issuedDocuments(order)).map((one) => one.key)).toEqual([`${first.key}-3`, key, first.key])
})
