import { digitsOf, type Row } from '../engine'

/** "520314-1******", as on the insurer's site. */
const masked = (number: unknown) => `${digitsOf(number).slice(0, 6)}-${digitsOf(number).slice(6, 7)}******`
export const person = ({ name, number }: Row) => ({ patient_name: name, patient_number: masked(number) })

/** Monthly rent. A portable unit that was rented for up to 15 days costs half. */
export function oxygenRent(side: 'home' | 'mobile', start: string, end: string): number {
  if (side === 'home') return 120_000
  return Date.parse(end) - Date.parse(start) <= 14 * 86_400_000 ? 100_000 : 200_000
}
const benefits = { home: '산소치료(가정용)', mobile: '산소치료(휴대용)' }

/** A claim as the insurer lists it. `due` is the amount that the insurer will pay. */
interface Received {
  row: Row
  due: number
}

/** One row for each unit. */
function oxygen(claim: Row): Received[] {
  return (['home', 'mobile'] as const).flatMap((side) => {
    const [start_date, end_date] = [claim[`${side}_start_date`], claim[`${side}_end_date`]]
    if (!start_date) return []
    const claim_date = claim.claim_completed_at.slice(0, 10)
    const due = oxygenRent(side, start_date, end_date) * (claim.patient_type === '일반' ? 0.9 : 1)
    return { row: { ...person(claim), claim_date, benefit_type: benefits[side], start_date, end_date }, due }
  })
}

function diabetes(claim: Row): Received[] {
  const { use_start_date: start_date, payment_days, claim_completed_at: at } = claim
  if (!start_date) return []
  const end = new Date(`${start_date}T00:00:00Z`)
  end.setUTCDate(end.getUTCDate() + (Number(payment_days) || 1) - 1)
  const row = {
    ...person(claim),
    claim_date: claim.claim_completed_date ?? at.slice(0, 10),
    start_date,
    end_date: end.toISOString().slice(0, 10),
    benefit_type: claim.continuous_glucose ? '연속혈당측정용 전극' : '당뇨병 소모성 재료',
  }
  return [{ row, due: Number(claim.tax_invoice_amount) - (Number(claim.cash_receipt_amount) || 0) }]
}

function assistance(claim: Row): Received[] {
  const row = {
    ...person(claim),
    claim_date: claim.claim_completed_date,
    branch_area: '수원한빛지사',
    assistance_device_name: claim.assistance_device_category,
  }
  return [{ row, due: Number(claim.claim_amount) }]
}

/** By list name: the table of the claims, and their rows. */
export const received = {
  oxygen: { table: 'oxygen_claims', rowsOf: oxygen },
  diabetes: { table: 'diabetes_claims', rowsOf: diabetes },
  assistance: { table: 'assistance_claims', rowsOf: assistance },
}
