import { peopleAmong } from '@bridge/imports/person'
import type { CmsMember } from '@bridge/server'
import { ask, companyKey, fetchAllPages, forEachLimited, isResponseLost, todayInKorea } from '@/core'
import { digitsOf } from '@/core/text/digits'
import { MONTH_END } from './draft'

const silent = { silent: true }

/** "15" → 15, "말" → 31 (the end of any month), no day → 0 */
export function agreedDayOf(written: unknown): number {
  const text = String(written ?? '')
  const day = text.includes('말') ? MONTH_END : Number(digitsOf(text))
  return day <= MONTH_END ? day : 0
}

/** Days of the month on the members' applications, by member ID. Some are missing if the server stops responding. */
export async function readAgreedDays(members: readonly CmsMember[]): Promise<Map<string, number>> {
  const days = new Map<string, number>()
  async function read({ member_id: memberId }: CmsMember) {
    try {
      const { data } = await ask('GET /thebill/getAgreementForm', { memberId }, silent)
      days.set(memberId, agreedDayOf(data?.withdraw_day))
    } catch (error) {
      if (isResponseLost(error)) throw error
    }
  }
  await forEachLimited(members, read).catch((error) =>
    console.error('지정 출금일 조회 실패:', (error as Error).message),
  )
  return days
}

/** Collected beds, wheelchairs and other goods that were rented on `startDate` or later. */
const readOtherRentals = (startDate: string) =>
  fetchAllPages(
    async (page) => {
      const filter = { type: 'basic', rental_type: '', rentalSearch: '', delivery_status: 4 }
      const paging = { page, contentsSize: 100, skipCount: false, companykey: companyKey() }
      const params = { ...filter, startDate, endDate: todayInKorea(), ...paging }
      const { rentals, ...totals } = await ask('POST /getRentalList', { params }, silent)
      return { rows: rentals, ...totals }
    },
    ({ num }) => num,
  )

/**
 * Rentals collected since `start`, by member ID: "11-19 회수". Only those of concentrators have a day. A rental is listed for each
 * member with a linked client who can be its patient.
 */
export async function readCollectedRentals(
  members: readonly CmsMember[],
  start: string,
): Promise<Map<string, string[]>> {
  const [{ data: oxygen }, others] = await Promise.all([
    ask('GET /getTerminatedOxygenList', {}, silent),
    readOtherRentals(start),
  ])
  const rentals = peopleAmong([
    ...oxygen
      .filter(({ return_date }) => (return_date ?? '') >= start)
      .map(({ order_name: name, return_date, number, phone1 }) => {
        return { name, number, phone1, text: `${return_date!.slice(0, 10)} 회수` }
      }),
    ...others.map(({ name, number }) => ({ name, number, text: '회수' })),
  ])
  const textsOf = ({ recipients }: CmsMember) =>
    (recipients ?? []).flatMap(({ name, birth6, phone }) =>
      rentals.like({ name, number: birth6, phone }).map(({ text }) => text),
    )
  return new Map(members.map((member) => [member.member_id, [...new Set(textsOf(member))].sort()]))
}
