/*
 * Builds the starting records of two paper forms, a safety log and a replacement record, from a
 * patient and the shared session state. Both split a "YYYY-MM-DD" day into the separate year,
 * month and day blanks of the form. What cannot be known beforehand starts as "" or false, so that
 * each field has a value to edit.
 */
import { $globalState, formatPhoneNumber, todayInKorea } from '@/core'
import type { DocumentPatient } from '../screens'
import { withoutDash } from '../texts'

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

/** Prevents line breaks within a number. */
const onePerLine = (units?: string) => withoutDash(units).replaceAll(', ', ',\n')

/**
 * `Number` drops the leading zero: "2026-08-05" gives "2026", "8" and "5".
 */
const dateOf = (today: string) => {
  const [year, month, day] = today.split('-')
  return { year, month: String(Number(month)), day: String(Number(day)) }
}

export const newSafetyLog = (patient: DocumentPatient, today = todayInKorea()): SafetyLog => ({
  name: patient.name,
  number: onePerLine(patient.oxyNumber),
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

/** A row of the tables of collected and delivered units. */
interface UnitLine {
  name: string
  model: string
  number: string
  day: string
  remark: string
}
/**
 * `known` is spread last, so it wins over the blanks. Each call makes a new object, so editing one
 * row leaves the others alone.
 */
const line = (known: Partial<UnitLine> = {}): UnitLine => ({
  name: '',
  model: '',
  number: '',
  day: '',
  remark: '',
  ...known,
})

export interface Replacement {
  /** The patient's name. */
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

/**
 * Without a number the whole line is "", so that no label stands alone.
 */
const phoneLine = (label: string, number: string) => (number ? `${label} - ${formatPhoneNumber(number)}` : '')

export function newReplacement(patient: DocumentPatient, today = todayInKorea()): Replacement {
  const { company, company_address, company_phone, company_fax } = $globalState
  const name = withoutDash(patient.name)
  // Several units come one below the other: "A, B" becomes "A,", a line break and "B".
  const model = onePerLine(patient.oxyName ?? patient.productName)
  // `year` is taken out of `date`. Left in, the spread below would overwrite the two digits ("26")
  // with "2026".
  const { year, ...date } = dateOf(today)
  return {
    name,
    signature: '',
    collected: [line({ name, model, number: onePerLine(patient.oxyNumber) }), line()],
    delivered: [line({ name }), line()],
    accessories: Object.fromEntries(ACCESSORIES.map((item) => [item, false])) as Record<Accessory, boolean>,
    sensors: '',
    otherAccessory: '',
    year: year.slice(2),
    ...date,
    supplier: company,
    address: company_address,
    phone: phoneLine('대표번호', company_phone),
    fax: phoneLine('유선팩스', company_fax),
  }
}
