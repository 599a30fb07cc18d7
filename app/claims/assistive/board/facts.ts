/*
 * Turns a claim and its batteries into labelled texts for display. The three fact functions list
 * label and value pairs and pass them through `factsOf`, which trims each value and puts "-" for
 * an empty one, so helpers may return an empty string for missing data. `batteryDue` stands apart:
 * it compares the next replacement date with today and gives a short text with a colour.
 */
import type { AssistiveClaim, Battery } from '@bridge/server'
import { $format } from '@/core'
import { dayOf, daysBetween } from '@/core/text/days'
import type { ToneName } from '@/shell/theme'
import { deviceClassOf, type AssistiveRow } from './rows'

type Facts = { label: string; value: string; wide: boolean }[]
/** `wide` facts take a whole line, so that long values are not cut. */
const factsOf = (rows: [label: string, value: unknown, wide?: 'wide'][]): Facts =>
  rows.map(([label, value, wide]) => ({ label, value: String(value ?? '').trim() || '-', wide: !!wide }))

/**
 * Zero, empty and unreadable amounts give "-". Others are rounded to whole won, so "1200.6" is
 * shown as 1201 won.
 */
export const won = (amount: unknown): string =>
  Number(amount) ? $format.won(Math.round(Number(amount))) : '-'

/** "윤해솔 (48213)" */
const withNumber = (name?: string | null, number?: string | null) =>
  [name, number && `(${number})`].filter(Boolean).join(' ')

/**
 * Both flags can be set, and then both texts are shown. With neither, the empty result becomes
 * "-".
 */
function severity({ severe_disability, non_severe_disability }: AssistiveClaim): string {
  return [severe_disability && '심한 장애', non_severe_disability && '심하지 않은 장애']
    .filter(Boolean)
    .join(', ')
}

export function claimFacts(row: AssistiveRow, claim: AssistiveClaim): Facts {
  // Its row is added only when there is a date, unlike the other facts, which stay in place with
  // "-".
  const completed = dayOf(claim.claim_completed_date)
  return factsOf([
    ['이름', row.name || '이름 없음'],
    ['자격유형', row.patientType],
    ['보조기기', claim.assistance_device_category, 'wide'],
    ['분류', deviceClassOf(row)?.label, 'wide'],
    ['주문일', row.orderedOn],
    ['처방일자', dayOf(claim.prescription_date)],
    ['구입일', dayOf(claim.purchase_date)],
    ['장애명', claim.disability_name],
    ['장애 정도', severity(claim)],
    ['제조(수입)업소', claim.manufacturer_name],
    ['제조일', dayOf(claim.manufacture_date)],
    ['제품제조번호', claim.product_serial_number],
    ['표준코드', claim.standard_code, 'wide'],
    ['문서번호', claim.document_number, 'wide'],
    ['의사', withNumber(claim.doctor_name, claim.doctor_license_no), 'wide'],
    ['요양기관', withNumber(claim.care_institution_name, claim.care_institution_no), 'wide'],
    ...(completed ? [['청구완료일', completed] as [string, string]] : []),
  ])
}

export function hearingFacts(claim: AssistiveClaim): Facts {
  // Builds one line for both ears. With 40 on the left and nothing on the right it reads "좌 40 · 우
  // - dB"; with neither value the whole line becomes "-".
  const ears = (
    what: 'presc_pure_tone' | 'presc_speech_disc' | 'insp_pure_tone' | 'insp_speech_disc',
    unit: string,
  ) => {
    // The field names are put together from `what`. Its union type makes the compiler check that
    // both sides exist on the claim.
    const [left, right] = [claim[`${what}_left`], claim[`${what}_right`]]
    return left || right ? `좌 ${left || '-'} · 우 ${right || '-'} ${unit}` : ''
  }
  return factsOf([
    ['처방 순음청력', ears('presc_pure_tone', 'dB'), 'wide'],
    ['처방 말소리명료도', ears('presc_speech_disc', '%'), 'wide'],
    ['검수일', dayOf(claim.inspection_date), 'wide'],
    ['검수 의사', withNumber(claim.insp_doctor_name, claim.insp_doctor_license_no), 'wide'],
    ['검수 기관', claim.presc_inst_same ? '처방기관과 같음' : claim.insp_care_institution_name, 'wide'],
    ['검수 순음청력', ears('insp_pure_tone', 'dB'), 'wide'],
    ['검수 말소리명료도', ears('insp_speech_disc', '%'), 'wide'],
  ])
}

/**
 * A missing count is shown as 0 replacements, whereas the other missing values become "-".
 */
export const batteryFacts = (battery: Battery): Facts =>
  factsOf([
    ['암페어', battery.ampere],
    ['바코드', battery.barcode],
    ['제조번호', battery.manufacture_no],
    ['교체날짜', dayOf(battery.replacement_date)],
    ['다음 교체일', dayOf(battery.next_replacement_date)],
    ['교체 횟수', `${battery.replacement_count ?? 0}회`],
  ])

export function batteryDue(battery: Battery, today: string): { text: string; tone: ToneName } | null {
  // Positive while the replacement lies ahead, negative once it is overdue.
  const left = daysBetween(today, dayOf(battery.next_replacement_date))
  // Without a usable date there is nothing to announce.
  if (Number.isNaN(left)) return null
  // Three days late gives -3, shown as "D+3". The day itself is "D-0" in amber; 30 days ahead is
  // still amber, 31 is green.
  if (left < 0) return { text: `교체 D+${-left}`, tone: 'amber' }
  return { text: `교체 D-${left}`, tone: left <= 30 ? 'amber' : 'green' }
}
