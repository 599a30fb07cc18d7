import { todayInKorea } from '@/core'

/** Input of `ReturnFields.vue`. */
export interface ReturnEntry {
  date: string
  /** A name of the staff, `UNASSIGNED` or `OTHER_PERSON`. */
  manager: string
  typedManager: string
  reason: string
  otherReason: string
}

export interface ReturnFacts {
  returnDate: string
  returnManager: string
  returnReason: string
}

export const UNASSIGNED = '미지정'
export const OTHER_PERSON = '직접입력'
export const OTHER_REASON = '기타'
export const RETURN_REASONS = ['계약만료', '고장', '사망', OTHER_REASON]

/** Default values: today, and the user if the staff list contains the name. */
export const newReturnEntry = (staff: readonly string[], signedIn: string): ReturnEntry => ({
  date: todayInKorea(),
  manager: staff.includes(signedIn) ? signedIn : UNASSIGNED,
  typedManager: '',
  reason: '',
  otherReason: '',
})

const managerOf = ({ manager, typedManager }: ReturnEntry) =>
  manager === OTHER_PERSON ? typedManager.trim() : manager

/** Message for the first missing field, or "". `explainsOther`: another reason needs a text. */
export function missingReturnField(
  entry: ReturnEntry,
  { explainsOther = true, other = '기타 사유' } = {},
): string {
  if (!entry.date) return '회수 날짜를 선택해주세요'
  if (!managerOf(entry)) return '회수 담당자를 입력해주세요'
  if (!entry.reason) return '회수 사유를 선택해주세요'
  const isExplained = entry.reason !== OTHER_REASON || entry.otherReason.trim() !== ''
  return isExplained || !explainsOther ? '' : `${other}를 입력해주세요`
}

export const returnFacts = (entry: ReturnEntry): ReturnFacts => ({
  returnDate: entry.date,
  returnManager: managerOf(entry),
  returnReason: entry.reason === OTHER_REASON ? entry.otherReason || OTHER_REASON : entry.reason,
})
