import { $globalState, formatPhoneNumber, todayInKorea } from '@/core'
import type { DocumentPatient } from '../screens'
import { known } from '../texts'

/** Papers on which staff note what they did at a patient's, one page for each patient. */

export interface SafetyLog {
  name: string
  number: string
  place: string
  year: string
  month: string
  day: string
  content: string
  staff: string
  others: { name: string; relation: string }[]
  remarks: [string, string]
}

const dateOf = (today: string) => {
  const [year, month, day] = today.split('-')
  return { year, month: String(Number(month)), day: String(Number(day)) }
}

export const safetyLog = (patient: DocumentPatient, today = todayInKorea()): SafetyLog => ({
  name: patient.name,
  number: patient.oxyNumber ?? '',
  place: $globalState.company_address,
  ...dateOf(today),
  content: '',
  staff: $globalState.user_name,
  others: [
    { name: '', relation: '본인' },
    { name: '', relation: '본인' },
  ],
  remarks: ['', ''],
})

/** What comes with a device. */
export const ACCESSORIES = [
  '베드사이드',
  '팜케어',
  '보급형 측정기',
  '센서',
  '가정용충전기',
  '차량용충전기',
  '기타',
] as const
type Accessory = (typeof ACCESSORIES)[number]

/** A line of one of the two tables, after the patient's name. */
interface UnitLine {
  name: string
  model: string
  number: string
  day: string
  remark: string
}
const line = (known: Partial<UnitLine> = {}): UnitLine => ({
  name: '',
  model: '',
  number: '',
  day: '',
  remark: '',
  ...known,
})

export interface Replacement {
  /** Of the patient, who signs. */
  name: string
  signature: string
  collected: UnitLine[]
  delivered: UnitLine[]
  accessories: Record<Accessory, boolean>
  sensors: string
  otherAccessory: string
  /** Two digits. */
  year: string
  month: string
  day: string
  supplier: string
  address: string
  phone: string
  fax: string
}

/** Several units are a line each, so that no number is broken. */
const eachOnItsLine = (units?: string) => known(units).replaceAll(', ', ',\n')
const after = (label: string, number: string) => (number ? `${label} - ${formatPhoneNumber(number)}` : '')

export function replacement(patient: DocumentPatient, today = todayInKorea()): Replacement {
  const { company, company_address, company_phone, company_fax } = $globalState
  const name = known(patient.name)
  const model = eachOnItsLine(patient.oxyName ?? patient.productName)
  const { year, ...date } = dateOf(today)
  return {
    name,
    signature: '',
    collected: [line({ name, model, number: eachOnItsLine(patient.oxyNumber) }), line()],
    delivered: [line({ name }), line()],
    accessories: Object.fromEntries(ACCESSORIES.map((item) => [item, false])) as Record<Accessory, boolean>,
    sensors: '',
    otherAccessory: '',
    year: year.slice(2),
    ...date,
    supplier: company,
    address: company_address,
    phone: after('대표번호', company_phone),
    fax: after('유선팩스', company_fax),
  }
}
