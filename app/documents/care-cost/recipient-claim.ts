import type { BasicRecipient, OxygenClaim } from '@bridge/server'
import { findUseAfterReturn, readReturns } from '@/claims'
import { ask, isReported } from '@/core'
import { dayOf } from '@/core/text/days'
import { textOf } from '@/core/text/text'

/** A recipient and one round of oxygen claims, as their documents need them. Dates are "YYYY-MM-DD" or "". */
export interface RecipientClaim {
  /** The claim's number, null without a claim. */
  claimId: number | null
  kind: 'home' | 'mobile' | 'both'
  patient: { name: string; number: string; address: string; phone: string }
  disease: { name: string; code: string }
  prescribedOn: string
  home: DeviceUse
  mobile: DeviceUse
}
interface DeviceUse {
  number: string
  model: string
  start: string
  end: string
  contractStart: string
  contractEnd: string
}
type Side = 'home' | 'mobile'
export const KIND_LABELS: Record<RecipientClaim['kind'], string> = {
  home: '가정용',
  mobile: '휴대용',
  both: '동시접수',
}
/** Without a claim, the order has some of these fields. */
type ClaimRow = Partial<OxygenClaim>

const startOf = ({ home_start_date, mobile_start_date, start_date }: ClaimRow) =>
  dayOf(home_start_date || mobile_start_date || start_date)

/** Rounds without a date come last. */
const newestFirst = <Row extends ClaimRow>(rows: readonly Row[]): Row[] =>
  [...rows].sort((one, other) => startOf(other).localeCompare(startOf(one)))

const newestBy = (rows: readonly ClaimRow[], day: (row: ClaimRow) => string, otherwise: ClaimRow) =>
  rows.reduce<ClaimRow | null>((best, row) => (day(row) > (best ? day(best) : '') ? row : best), null) ??
  otherwise

function kindOf(row: ClaimRow, { receipt_type }: BasicRecipient, isChosen: boolean): RecipientClaim['kind'] {
  const kinds = ['home', 'mobile', 'both'] as const
  // The recipient's type is that of the devices still rented, so it is empty after their return.
  const kind =
    (isChosen || !receipt_type) && kinds.find((one) => KIND_LABELS[one] === textOf(row.receipt_type))
  if (kind) return kind
  if (row.home_oxygen_number && row.mobile_oxygen_number) return 'both'
  return receipt_type === '휴대용' ? 'mobile' : 'home'
}

/** A chosen round alone sets the periods. Without one, they come from the latest round of each device. */
export function createRecipientClaim(
  recipient: BasicRecipient,
  rows: readonly ClaimRow[],
  chosen?: ClaimRow,
): RecipientClaim {
  const main = chosen ?? newestBy(rows, startOf, rows[0] ?? {})
  const kind = kindOf(main, recipient, !!chosen)
  const use = (side: Side): DeviceUse => {
    const row = chosen ?? newestBy(rows, (one) => dayOf(one[`${side}_start_date`]), main)
    // A claim for one device may have its dates only in the common fields.
    const common = kind === side ? main : {}
    return {
      number: textOf(main[`${side}_oxygen_number`] || recipient[`${side}_oxygen_number`]),
      model: textOf(main[`${side}_product_name`] || recipient[`${side}_product_name`]),
      start: dayOf(row[`${side}_start_date`] || common.start_date),
      end: dayOf(row[`${side}_end_date`] || common.end_date),
      contractStart: dayOf(main[`${side}_contract_start_date`]),
      contractEnd: dayOf(main[`${side}_contract_end_date`]),
    }
  }
  // Personal data may come from an older round.
  const known = (field: 'number' | 'patient_address' | 'phone') =>
    textOf(main[field] || newestFirst(rows).find((row) => row[field])?.[field])
  return {
    claimId: main.num ?? null,
    kind,
    patient: {
      name: textOf(recipient.patient_name),
      number: known('number'),
      address: known('patient_address'),
      phone: known('phone'),
    },
    disease: { name: textOf(main.disease_name), code: textOf(main.disease_code) },
    prescribedOn: dayOf(main.oxygen_date),
    home: use('home'),
    mobile: use('mobile'),
  }
}

export type ReturnDates = Partial<Record<Side, string>>

/** Without a claim, `known` contains the order's data of the patient. */
export async function readRounds({ order_id }: BasicRecipient): Promise<{
  rounds: OxygenClaim[]
  known: ClaimRow[]
  /** Return dates of the devices; null if they could not be read, for instance because the order was deleted. */
  returnedOn: ReturnDates | null
}> {
  if (!order_id) return { rounds: [], known: [], returnedOn: {} }
  const claims = await ask('GET /oxygenClaimData/:orderId', { orderId: order_id }, { silent: true })
  const { data, patientInfo } = claims
  return {
    rounds: newestFirst(data),
    known: data.length ? data : patientInfo ? [patientInfo] : [],
    returnedOn: await readReturns(Number(order_id), claims).catch((error) => {
      if (isReported(error)) throw error
      return null
    }),
  }
}

/** A warning about days after the return of a device, which the insurer does not pay; null if there are none. */
export function describeUnusedDays(
  { kind, home, mobile }: RecipientClaim,
  returnedOn: ReturnDates | null,
): string | null {
  if (!returnedOn) return '기기 회수일을 읽지 못했습니다. 청구의 사용기간을 확인해주세요.'
  const printed = { receipt_type: KIND_LABELS[kind], home_end_date: home.end, mobile_end_date: mobile.end }
  const found = findUseAfterReturn(printed, returnedOn)
  return found.length ? `${found.join(', ')}. 청구의 사용기간을 고친 뒤 출력해주세요.` : null
}

const count = (value: unknown) => {
  const [digits] = /\d+/.exec(textOf(value)) ?? []
  return digits ? `${Number(digits)}차` : ''
}
const short = (day: unknown) => dayOf(day).slice(2).replaceAll('-', '.')

function sideLabel(row: ClaimRow, side: Side): string {
  const days = [short(row[`${side}_start_date`]), short(row[`${side}_end_date`])]
  return [count(row[`${side}_count`]), days.some(Boolean) && days.join('~')].filter(Boolean).join(' ')
}

/** "동시접수 · 가정 3차 24.03.01~24.03.31 / 휴대 5차 24.03.01~24.03.31 · 서류준비" */
export function roundLabel(row: ClaimRow): string {
  const kind = textOf(row.receipt_type)
  const label =
    kind === '동시접수'
      ? `동시접수 · 가정 ${sideLabel(row, 'home')} / 휴대 ${sideLabel(row, 'mobile')}`
      : `${kind || '가정용'} ${sideLabel(row, kind === '휴대용' ? 'mobile' : 'home')}`
  return [label.trim(), textOf(row.status)].filter(Boolean).join(' · ')
}
