import type { CmsMember } from '@bridge/server'
import { ask, forEachLimited, isResponseLost } from '@/core'
import { digitsOf } from '@/core/text/digits'

const MONTH_END = 31
/** "15" → 15, "말" → 31 (the end of any month), no day → 0 */
export function agreedDayOf(written: unknown): number {
  const text = String(written ?? '')
  const day = text.includes('말') ? MONTH_END : Number(digitsOf(text))
  return day <= MONTH_END ? day : 0
}

/** Electronic signatures and recordings have no written application. */
const hasApplication = ({ agreement_type }: CmsMember) => !['2', '4'].includes(String(agreement_type))

/**
 * The day of the month on which each member has agreed to pay, by member id. Members without one are missing, as are all
 * that are left when the server stops responding.
 */
export async function readAgreedDays(members: readonly CmsMember[]): Promise<Map<string, number>> {
  const days = new Map<string, number>()
  async function read({ member_id: memberId }: CmsMember) {
    try {
      const { data } = await ask('GET /thebill/getAgreementForm', { memberId }, { silent: true })
      const day = agreedDayOf(data?.withdraw_day)
      if (day) days.set(memberId, day)
    } catch (error) {
      if (isResponseLost(error)) throw error
    }
  }
  await forEachLimited(members.filter(hasApplication), read).catch((error) =>
    console.error('지정 출금일 조회 실패:', (error as Error).message),
  )
  return days
}
