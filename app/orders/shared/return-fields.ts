import { todayInKorea } from '@/core'

/** Whoever registers a return says when, who and why. `ReturnFields.vue` asks it. */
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

/** Today, by the signed-in user where the staff list knows the name. */
export const newReturnEntry = (staff: readonly string[], signedIn: string): ReturnEntry => ({
  date: todayInKorea(),
  manager: staff.includes(signedIn) ? signedIn : UNASSIGNED,
  typedManager: '',
  reason: '',
  otherReason: '',
})

const managerOf = ({ manager, typedManager }: ReturnEntry) =>
  manager === OTHER_PERSON ? typedManager.trim() : manager

/** The first thing that is missing; empty when nothing is. Some returns may leave the `other` reason unexplained. */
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
