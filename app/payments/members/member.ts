/*
 * Turns member, withdrawal and schedule data from the server into what the screens show: labels,
 * tones, summaries and sentences. The functions keep no state between calls and leave their
 * arguments unchanged. Status codes may arrive as numbers or as text, so they pass through Number
 * before use. Codes outside the tables get a fallback label or tone.
 */
import type {
  ClientBrief,
  CmsMemberChanges,
  CmsMemberStatus,
  CmsSchedule,
  CmsWithdrawal,
} from '@bridge/server'
import { formatPhoneNumber } from '@/core'
import { daysBetween } from '@/core/text/days'
import type { ToneName } from '@/shell/theme/tones'
import { isLaterRecord } from '../withdrawals/records'

type Status = number | string | null | undefined

const CMS_MEMBER_STATUS_LABELS = ['등록대기', '정상등록', '등록실패', '해지']
/**
 * Empty and null become NaN, which finds no label. Number('') and Number(null) alone are 0 and
 * would show a missing status as 등록대기.
 */
export const memberStatusLabel = (status: Status) =>
  CMS_MEMBER_STATUS_LABELS[status === '' ? NaN : Number(status ?? NaN)] ?? '알 수 없음'
export const hasEnded = ({ status }: { status: Status }) => Number(status) === 3
export const memberTone = (status: Status): ToneName =>
  (({ 1: 'green', 3: 'red' }) as const)[Number(status)] ?? 'amber'
const WITHDRAWAL_TONES = ['amber', 'green', 'red', 'blue', 'slate'] as const
export const withdrawalTone = (status: Status): ToneName => WITHDRAWAL_TONES[Number(status)] ?? 'slate'

/** State and text of a status response, without missing ones. */
export function stateOfResponse({ memberInfo, status, statusText }: CmsMemberStatus) {
  // The member's own status goes first, then the outer one. An empty text counts as unknown, just
  // like a missing status.
  const code = memberInfo?.status ?? status ?? ''
  const isKnown = code !== '' && Number.isFinite(Number(code))
  // Spreading false, "" or null adds no key, so merging the result into a member cannot overwrite
  // a known value with an empty one.
  return { ...(isKnown && { status: Number(code) }), ...(statusText && { statusText }) }
}

export interface WithdrawalSummary {
  latest?: CmsWithdrawal
  /** Withdrawals without a result from the bank. */
  pending: readonly CmsWithdrawal[]
}
const PENDING_WITHDRAWAL_STATUSES = [0, 3]

/** Withdrawals by member ID. */
export function cmsWithdrawalSummary(withdrawals: readonly CmsWithdrawal[]): Map<string, WithdrawalSummary> {
  const summary = new Map<string, WithdrawalSummary>()
  for (const one of withdrawals) {
    const id = String(one.member_id ?? '')
    if (!id) continue
    // An entry appears with a member's first withdrawal, so looking up a member without any gives
    // undefined.
    const { latest, pending } = summary.get(id) ?? { pending: [] }
    // A pending withdrawal goes into a new array instead of being pushed, because the list in the
    // summary is readonly.
    summary.set(id, {
      latest: !latest || isLaterRecord(one, latest) ? one : latest,
      pending: PENDING_WITHDRAWAL_STATUSES.includes(Number(one.status)) ? [...pending, one] : pending,
    })
  }
  return summary
}

/** "20260305" → "3월 5일"; other texts stay. */
export function cmsFormatYmd(text: string | null | undefined): string {
  // A text without exactly eight digits leaves month undefined through the default []. Number
  // drops the leading zero, so "03" shows as 3.
  const [, month, day] = /^\d{4}(\d\d)(\d\d)$/.exec(text ?? '') ?? []
  return month ? `${Number(month)}월 ${Number(day)}일` : text || '-'
}

/** Longest period of one request, both ends included. */
export const CMS_CHANGE_MAX_DAYS = 31
/** Number of days, both ends included; 0 for an invalid period. */
export const cmsChangeRangeDays = (start: string, end: string): number =>
  Math.max(0, daysBetween(start, end || start) + 1) || 0

/**
 * The number of days is taken from the response as it is, not counted again from the two dates.
 */
export const cmsChangeRangeText = ({ searchDt, endDt, days }: CmsMemberChanges): string =>
  !endDt || endDt === searchDt
    ? cmsFormatYmd(searchDt)
    : `${cmsFormatYmd(searchDt)} ~ ${cmsFormatYmd(endDt)} (${days}일)`

/** When the bank receives a registration made now, and when its result is known. */
export function registrationNotice({ memberRegister }: CmsSchedule): string {
  // Without data on registrations there is nothing to announce, and the caller gets an empty text.
  if (!memberRegister) return ''
  const { beforeCutoff, cutoffHour, bankSendDate, resultDate, resultHour } = memberRegister
  const sent = beforeCutoff
    ? `지금 등록하면 오늘(${cutoffHour}시 마감 전) 은행으로 전송됩니다.`
    : `${cutoffHour}시 마감이 지났거나 영업일이 아니어서 ${cmsFormatYmd(bankSendDate)}에 은행으로 전송됩니다.`
  return `${sent} 등록 결과는 ${cmsFormatYmd(resultDate)} ${resultHour}시 이후 상태확인으로 조회할 수 있습니다.`
}

/** Distinguishes clients with the same name. */
export const clientDetail = ({ birth6, phone }: ClientBrief): string =>
  [birth6, phone && `☎ ${formatPhoneNumber(phone)}`].filter(Boolean).join(' · ')
