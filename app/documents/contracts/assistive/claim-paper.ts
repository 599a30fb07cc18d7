import type { AssistiveClaim } from '@bridge/server'
import { ask, formatPhoneNumber, mergeEdits, saveWithRetry } from '@/core'
import { digitsOf } from '@/core/digits'
import { assistiveClaimOfRow, sentAssistiveClaim } from '@/claims'
import { residentNumberText, type OrderFacts } from '../order-facts'

/** The claim for an assistive device as its form prints it; days are "YYYY-MM-DD". */
export type ClaimPaper = ReturnType<typeof claimPaper>

const grouped = (digits: string) => (Number(digits) ? Number(digits).toLocaleString('ko-KR') : '')
/** Items begin with the number that the insurer's list gives them: "1704 전동휠체어 가군". */
const NUMBERED = /^(\d+\s*)(.*)$/

/** What the claim does not say yet is known from the order. */
export function claimPaper(row: Partial<AssistiveClaim>, { customer, orderDay }: OrderFacts) {
  const claim = assistiveClaimOfRow(row)
  return {
    name: claim.name || customer.name,
    residentNumber: residentNumberText(claim.residentNumber) || customer.number,
    phone: formatPhoneNumber(claim.phone) || customer.phone,
    disabilityName: claim.disabilityName,
    severeDisability: claim.severeDisability,
    nonSevereDisability: claim.nonSevereDisability,
    deviceItem: claim.deviceItem.replace(NUMBERED, '$2'),
    purchaseDate: claim.purchaseDate || orderDay,
    modelName: claim.modelName,
    manufacturerName: claim.manufacturerName,
    manufactureDate: claim.manufactureDate,
    productSerialNumber: claim.productSerialNumber,
    standardCode: claim.standardCode,
    baseAmount: grouped(claim.baseAmount),
    noticeAmount: grouped(claim.noticeAmount),
    actualPurchaseAmount: grouped(claim.actualPurchaseAmount),
    personalAmount: grouped(claim.personalAmount),
    claimAmount: grouped(claim.claimAmount),
  }
}

const AMOUNTS = [
  'baseAmount',
  'noticeAmount',
  'actualPurchaseAmount',
  'personalAmount',
  'claimAmount',
] as const

/** Fields of a claim that its form does not speak of; left out, they stay as they are. */
const NOT_ON_PAPER =
  'status claimCompletedDate documentNumber careInstitutionNo careInstitutionName hearing'.split(' ')

/** The fields of the stored claim that the form speaks of, as the server takes them. */
export function sentClaimPaper(paper: ClaimPaper, row: AssistiveClaim) {
  const stored = assistiveClaimOfRow(row)
  const [, number = ''] = NUMBERED.exec(stored.deviceItem) ?? []
  // Somebody may type another item with its number.
  const deviceItem = /^\d{4}\s/.test(paper.deviceItem) ? paper.deviceItem : number + paper.deviceItem
  const amounts = Object.fromEntries(AMOUNTS.map((name) => [name, digitsOf(paper[name]) || '0']))
  const sent = sentAssistiveClaim({ ...stored, ...paper, ...amounts, deviceItem })
  return Object.fromEntries(Object.entries(sent).filter(([name]) => !NOT_ON_PAPER.includes(name)))
}

const readClaim = async (orderId: number) =>
  (await ask('GET /assistanceClaimData/:orderId', { orderId }, { silent: true })).data.at(0)

/** Reads the order's claim: null where none has been entered yet. */
export async function readClaimPaper(orderId: number, facts: OrderFacts) {
  const row = (await readClaim(orderId)) ?? null
  return { row, paper: claimPaper(row ?? {}, facts) }
}

/** Stores what was changed on the sheet; what a colleague changed meanwhile stays. Answers false where there is no claim. */
export const saveClaimPaper = (
  orderId: number,
  facts: OrderFacts,
  before: ClaimPaper,
  typed: ClaimPaper,
): Promise<boolean> =>
  saveWithRetry(async () => {
    const row = await readClaim(orderId)
    if (!row) return false
    const { merged } = mergeEdits(before, typed, claimPaper(row, facts))
    const sent = { num: row.num, ...sentClaimPaper(merged, row) }
    await ask('PUT /assistanceClaimData/:num', sent, { silent: true })
    return true
  })
