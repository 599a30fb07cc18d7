/*
 * Converts an assistive device claim between its stored row and the text on the printed form.
 * createClaimPaper fills the form, groups amounts with commas and hides the item's list number;
 * toServerFields reverses this and merges the edits into the stored claim. Both directions must
 * stay in step, or saving an unedited form would change the claim.
 */
import type { AssistiveClaim } from '@bridge/server'
import { formatPhoneNumber } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { assistiveClaimOfRow, sentAssistiveClaim } from '@/claims'
import { residentNumberText, type OrderFacts } from '../order-facts'

/** The printed claim form. Dates are "YYYY-MM-DD". */
export type ClaimPaper = ReturnType<typeof createClaimPaper>

/**
 * "1250000" becomes "1,250,000". Zero, empty and non-numeric text all give an empty blank.
 */
const grouped = (digits: string) => (Number(digits) ? Number(digits).toLocaleString('ko-KR') : '')
/** Items start with their number in the insurer's list: "1704 전동휠체어 가군". */
const NUMBERED = /^(\d+\s*)(.*)$/

/** Missing fields come from the order. */
export function createClaimPaper(row: Partial<AssistiveClaim>, { customer, orderDay }: OrderFacts) {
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

/**
 * Typed by the keys of the paper, so a field added to createClaimPaper without a label fails the
 * type check.
 */
export const CLAIM_LABELS: Record<keyof ClaimPaper, string> = {
  name: '성명',
  residentNumber: '주민등록번호',
  phone: '전화번호',
  disabilityName: '장애 유형',
  severeDisability: '심한 장애',
  nonSevereDisability: '심하지 않은 장애',
  deviceItem: '품목',
  purchaseDate: '구입일',
  modelName: '모델명',
  manufacturerName: '제조(수입)업소명',
  manufactureDate: '제조연월일',
  productSerialNumber: '제조번호',
  standardCode: '표준코드',
  baseAmount: '기준액',
  noticeAmount: '고시금액',
  actualPurchaseAmount: '실구입금액',
  personalAmount: '본인부담금',
  claimAmount: '청구금액',
}

const AMOUNTS = [
  'baseAmount',
  'noticeAmount',
  'actualPurchaseAmount',
  'personalAmount',
  'claimAmount',
] as const

/** Claim fields that are not on the form. Omitted from the request, they stay unchanged. */
const NOT_ON_PAPER =
  'status claimCompletedDate documentNumber careInstitutionNo careInstitutionName hearing'.split(' ')

export function toServerFields(paper: ClaimPaper, row: AssistiveClaim) {
  const stored = assistiveClaimOfRow(row)
  // Restores the number that the form hides. From "1704 전동휠체어 가군" it takes "1704 ", so the edited
  // text "전동휠체어 나군" is sent as "1704 전동휠체어 나군". A stored item without a number gets no prefix.
  const [, number = ''] = NUMBERED.exec(stored.deviceItem) ?? []
  // The user may enter another item with its number.
  const deviceItem = /^\d{4}\s/.test(paper.deviceItem) ? paper.deviceItem : number + paper.deviceItem
  // Removes the commas again, and turns a blank amount into "0".
  const amounts = Object.fromEntries(AMOUNTS.map((name) => [name, digitsOf(paper[name]) || '0']))
  // Later entries win: edits replace stored values, and plain digits replace the grouped amounts
  // of the paper.
  const sent = sentAssistiveClaim({ ...stored, ...paper, ...amounts, deviceItem })
  return Object.fromEntries(Object.entries(sent).filter(([name]) => !NOT_ON_PAPER.includes(name)))
}
