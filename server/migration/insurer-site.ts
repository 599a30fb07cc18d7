/*
 * Plays the insurer's website for the migration, answering from the claims and devices stored
 * here. A firm's history is built by repeating each claim in earlier years and then cutting the
 * result to the requested period. The device list mixes registered devices with made-up ones, so
 * that an import has something new to find.
 */
import { firmOf } from '../claims/insurer-rows'
import { dayText, monthsLater, type Call, type Route, type Row } from '../engine'

/** The mock insurer repeats a firm's claims one and two years earlier. */
const YEARS_BACK = [0, 12, 24]

function usagesOf(claim: Row): Row[] {
  return (['home', 'mobile'] as const).flatMap((side) => {
    const [start, end] = [claim[`${side}_start_date`], claim[`${side}_end_date`]]
    if (!start || !end) return []
    // The insurer does not know unclaimed months.
    const isClaimed = ['청구등록', '청구완료'].includes(claim.status)
    // Zero months back is falsy, so an unclaimed month from 2025-03-01 yields only 2024-03-01 and
    // 2023-03-01. Repeated months count as paid.
    return YEARS_BACK.filter((months) => months || isClaimed).map((months) => ({
      name: claim.name,
      number: claim.number,
      receipt_type: side === 'home' ? '가정용' : '휴대용',
      product_number: claim[`${side}_oxygen_number`] ?? '',
      start_date: monthsLater(start, -months),
      end_date: monthsLater(end, -months),
      claim_status: months || claim.status === '청구완료' ? '지급처리' : '지사입력',
    }))
  })
}

/** All oxygen months of a firm in a period. Needs the firm's certificate. */
function history(call: Call): Row {
  const { start_date, end_date } = call.input
  const claims = call.allRecords.list('oxygen_claims', { companykey: firmOf(call).num })
  // Only the start day is tested, after the shift into earlier years. Future months are left out.
  const isWithin = ({ start_date: day }: Row) => day >= start_date && day <= end_date && day <= dayText()
  const data = claims.flatMap(usagesOf).filter(isWithin)
  return { data: data.sort((one, other) => (one.start_date < other.start_date ? -1 : 1)) }
}

/** A firm's concentrators: registered ones and some new ones. */
function units({ allRecords, input }: Call): Row {
  const name = String(input.company_name ?? '').trim()
  const firm = allRecords.list('companies').find((company) => company.name === name)
  if (!firm) return { data: [] }
  const known = allRecords.list('oxygen_devices', { companykey: firm.num })
  const facts = known.map(({ oxy_name, oxy_number }) => ({
    productName: oxy_name,
    productNumber: oxy_number,
  }))
  // Firm 7 gets NH-071 to NH-073 and NH-171 to NH-173, the same on each call.
  const others = ['고정형 5L', '포켓형 P2'].flatMap((productName, kind) =>
    [1, 2, 3].map((count) => ({ productName, productNumber: `NH-${kind}${firm.num}${count}` })),
  )
  return { data: [...facts, ...others] }
}

export const insurerSiteRoutes: Route[] = [
  { on: 'POST /insurer/history', run: history, for: 'everybody', site: true },
  { on: 'POST /insurer/units', run: units, for: 'everybody', site: true },
]
