import type { CareCardToSave, StoredCareCard } from '@bridge/server'
import { formatPhoneNumber, mergeEdits, type Conflict } from '@/core'
import { dayOf } from '@/core/text/days'
import type { CarePatient, CareUnit } from '../screens'
import { mergeRows } from '../merge-rows'

/** A line of the visit table. Dates are "YYYY-MM-DD", unknown values "". */
interface CareVisit {
  date: string
  flowRate: string
  oxygenConc: string
  noiseLevel: string
  alarmStatus: string
  actions: string
  result: string
  /** Signatures for this visit only, as images or strokes. If empty, those of the card apply. */
  providerSign: string
  patientSign: string
}

/** The part of the card that belongs to one unit. */
export interface CareDevice {
  /** Id of the stored card. */
  num: number | null
  /** The order that rented the unit. */
  orderId: number | null
  managementNo: string
  /** The number comes from the order. It is read-only because the stored card is found by it. */
  isKnown: boolean
  productName: string
  deviceType: 'home' | 'portable'
  contractPeriod: string
  checkDate: string
  equipment: boolean
  alarm: boolean
  cleaning: boolean
  eduDate: string
  usage: boolean
  emergency: boolean
  other: boolean
  installDate: string
  retrieveDate: string
  notes: string
  visits: CareVisit[]
}

export interface CareCard {
  patientName: string
  birthDate: string
  phone: string
  providerName: string
  providerPhone: string
  callCenter: string
  /** Images as data URLs. */
  inspectorSign: string
  patientSign: string
  devices: CareDevice[]
}

/** Each signs once for the whole card. */
export const SIGNERS = { inspectorSign: '점검자 서명', patientSign: '환자(가족) 서명' } as const

export const deviceLabel = ({ deviceType }: Pick<CareDevice, 'deviceType'>) =>
  deviceType === 'portable' ? '휴대용' : '가정용'

export const newVisit = (): CareVisit => ({
  date: '',
  flowRate: '',
  oxygenConc: '',
  noiseLevel: '',
  alarmStatus: '',
  actions: '',
  result: '',
  providerSign: '',
  patientSign: '',
})

const newDevice = (): CareDevice => ({
  num: null,
  orderId: null,
  managementNo: '',
  isKnown: false,
  productName: '',
  deviceType: 'home',
  contractPeriod: '',
  checkDate: '',
  equipment: false,
  alarm: false,
  cleaning: false,
  eduDate: '',
  usage: false,
  emergency: false,
  other: false,
  installDate: '',
  retrieveDate: '',
  notes: '',
  visits: [newVisit()],
})

export const unitOfCard = (stored: StoredCareCard): CareUnit => ({
  card: stored.num,
  orderId: orderOf(stored),
  number: stored.device_number ?? '',
  productName: stored.device_name ?? '',
  type: stored.device_type === 'portable' ? 'portable' : 'home',
  startDate: '',
  endDate: '',
})

/** A card with only the known facts filled in. */
export function newCard(
  patient: CarePatient,
  units: readonly CareUnit[],
  provider: { name: string; phone: string },
): CareCard {
  return {
    patientName: patient.patientName,
    birthDate: patient.birthDate,
    phone: formatPhoneNumber(patient.phone),
    providerName: provider.name,
    providerPhone: formatPhoneNumber(provider.phone),
    callCenter: '',
    inspectorSign: '',
    patientSign: '',
    devices: units.map(({ card, orderId, number, productName, type, startDate, endDate }) => ({
      ...newDevice(),
      num: card || null,
      orderId,
      managementNo: number,
      isKnown: !!number && !card,
      productName,
      deviceType: type,
      contractPeriod: startDate || endDate ? `${startDate || '-'} ~ ${endDate || '-'}` : '',
    })),
  }
}

/** "2.50" → "2.5L". Text other than a number stays unchanged. */
function withUnit(value: unknown, unit: 'L' | '%'): string {
  const text = String(value ?? '').trim()
  return /^\d+(\.\d+)?$/.test(text) ? Number(text) + unit : text
}

const text = (value: unknown) => String(value ?? '')

const visitOf = (row: NonNullable<StoredCareCard['visit_rows']>[number]): CareVisit => ({
  date: dayOf(row.visit_date),
  flowRate: withUnit(row.flow_rate, 'L'),
  oxygenConc: withUnit(row.oxygen_concentration, '%'),
  noiseLevel: text(row.noise_level),
  alarmStatus: text(row.alarm_working),
  actions: text(row.actions_taken),
  result: text(row.inspection_result),
  providerSign: text(row.inspector_sign),
  patientSign: text(row.patient_sign),
})

const isPeriod = (text: string) => /^[\d\s./년월일-]*~[\d\s./년월일-]*$/.test(text)

/** Rentals get extended, so the order's period replaces a stored one. Other stored texts stay. */
const periodOf = (ordered: string, stored: string) =>
  !stored || (/\d.*~.*\d/.test(ordered) && isPeriod(stored)) ? ordered : stored

/** Stored values replace those of the order unless they are empty. */
function storedDevice(device: CareDevice, stored: StoredCareCard): CareDevice {
  const flag = (value: number | null | undefined, otherwise: boolean) => Boolean(value ?? otherwise)
  const visits = (stored.visit_rows ?? []).map(visitOf)
  return {
    ...device,
    num: stored.num,
    productName: stored.device_name || device.productName,
    contractPeriod: periodOf(device.contractPeriod, stored.contract_period ?? ''),
    checkDate: dayOf(stored.check_date) || device.checkDate,
    equipment: flag(stored.perf_check_equipment, device.equipment),
    alarm: flag(stored.perf_check_alarm, device.alarm),
    cleaning: flag(stored.perf_check_cleaning, device.cleaning),
    eduDate: dayOf(stored.edu_date) || device.eduDate,
    usage: flag(stored.edu_check_usage, device.usage),
    emergency: flag(stored.edu_check_emergency, device.emergency),
    other: flag(stored.edu_check_other, device.other),
    installDate: dayOf(stored.install_date) || device.installDate,
    retrieveDate: dayOf(stored.retrieve_date) || device.retrieveDate,
    notes: stored.notes || device.notes,
    visits: visits.length ? visits : device.visits,
  }
}

const orderOf = ({ patient_id }: StoredCareCard) => Number(patient_id) || null

/** Whether a date on the card is before the start of the rental. */
function isOfEarlierRental(stored: StoredCareCard, { contractPeriod }: CareDevice): boolean {
  const start = dayOf(contractPeriod.split(' ~ ')[0])
  const days = [
    stored.edu_date,
    stored.install_date,
    ...(stored.visit_rows ?? []).map((row) => row.visit_date),
  ]
  return days.map(dayOf).some((day) => day && day < start)
}

/**
 * A unit has one card per order. Some cards are stored without an order or under the patient's first one. They count too,
 * unless they belong to an earlier rental of the same unit.
 */
function storedOf(stored: readonly StoredCareCard[], device: CareDevice): StoredCareCard | undefined {
  const ofUnit = stored.filter(({ device_number }) => (device_number ?? '') === device.managementNo)
  return (
    stored.find(({ num }) => num === device.num) ??
    ofUnit.find((card) => orderOf(card) === device.orderId) ??
    ofUnit.find((card) => !isOfEarlierRental(card, device))
  )
}

/** Cards of units that the patient no longer has, such as swapped ones. */
export const earlierCards = (stored: readonly StoredCareCard[], { devices }: CareCard): StoredCareCard[] =>
  stored.filter(({ num }) => !devices.some((device) => device.num === num))

/** Fills in the stored values of the card's units. */
export function withStored(card: CareCard, stored: readonly StoredCareCard[]): CareCard {
  const found = card.devices.map((device) => storedOf(stored, device))
  const first = found.find(Boolean)
  return {
    patientName: first?.patient_name || card.patientName,
    birthDate: dayOf(first?.birth_date) || card.birthDate,
    phone: formatPhoneNumber(first?.patient_phone) || card.phone,
    providerName: first?.provider_name || card.providerName,
    providerPhone: formatPhoneNumber(first?.provider_phone) || card.providerPhone,
    callCenter: formatPhoneNumber(first?.provider_callcenter) || card.callCenter,
    inspectorSign: first?.inspector_sign || card.inspectorSign,
    patientSign: first?.patient_sign || card.patientSign,
    devices: card.devices.map((device, at) => {
      const known = found[at]
      return known ? storedDevice(device, known) : device
    }),
  }
}

export const isBlankRow = (row: object) => !Object.values(row).some((value) => text(value).trim())

export const LABELS: Partial<Record<keyof CareCard | keyof CareDevice, string>> = {
  patientName: '성명',
  birthDate: '생년월일',
  phone: '연락처',
  providerName: '상호명',
  providerPhone: '준요양기관 연락처',
  callCenter: '콜센터 번호',
  ...SIGNERS,
  productName: '제품명',
  contractPeriod: '계약기간',
  checkDate: '성능검사 날짜',
  equipment: '장비기능',
  alarm: '알람기능',
  cleaning: '소독·세척',
  eduDate: '안전교육 날짜',
  usage: '장비사용법',
  emergency: '응급상황시 대처요령',
  other: '기타',
  installDate: '설치일자',
  retrieveDate: '회수일자',
  notes: '기타사항',
}

/** `mergeEdits` for cards, which hold lists of visits in a list of devices. */
export function mergeCards(base: CareCard, mine: CareCard, theirs: CareCard) {
  const conflicts: Conflict[] = []
  function merge<Fields extends object>(before: Fields, here: Fields, there: Fields) {
    const found = mergeEdits(before, here, there)
    for (const name of found.conflicts) {
      const label = LABELS[name as keyof typeof LABELS]
      if (label) conflicts.push({ label, theirs: there[name], mine: here[name] })
    }
    return found
  }
  const devices = mine.devices.map((device, at) => {
    const before = base.devices[at]
    const there =
      theirs.devices.find(({ num }) => num && num === device.num) ??
      theirs.devices.find(({ managementNo }) => managementNo === device.managementNo) ??
      before
    const typed = device.visits.map((visit) => ({
      ...visit,
      flowRate: withUnit(visit.flowRate, 'L'),
      oxygenConc: withUnit(visit.oxygenConc, '%'),
    }))
    const rows = mergeRows(before.visits, typed, there.visits)
    const visits = rows.length ? rows : [newVisit()]
    const found = merge({ ...before, visits }, { ...device, visits }, { ...there, visits })
    return { merged: found.merged, base: { ...found.base, visits: there.visits } }
  })
  const head = merge({ ...base, devices: [] }, { ...mine, devices: [] }, { ...theirs, devices: [] })
  return {
    merged: { ...head.merged, devices: devices.map(({ merged }) => merged) },
    base: { ...head.base, devices: devices.map(({ base }) => base) },
    conflicts,
  }
}

/** The visits on the card, each with its unit. */
export const visitsOf = ({ devices }: CareCard) =>
  devices.flatMap(({ managementNo, visits }) =>
    visits.filter((visit) => !isBlankRow(visit)).map((visit) => ({ managementNo, ...visit })),
  )

/** One record per unit. Stored fields that the card doesn't show are sent back unchanged. */
export function cardsToSave(card: CareCard, stored: readonly StoredCareCard[]): CareCardToSave[] {
  const found = card.devices.map((device) => storedOf(stored, device))
  const first = found.find(Boolean)
  const days = visitsOf(card).flatMap(({ date }) => date || [])
  const storedDays = found.flatMap((known) => (known?.visit_rows ?? []).map((row) => dayOf(row.visit_date)))
  const addedDays = days.filter((day) => !storedDays.includes(day))
  /** The day that a new signature is for. An added visit may be older than the stored ones. */
  const signedDay = (addedDays.length ? addedDays : days).sort().at(-1)
  return card.devices.map((device, at) => {
    const known = found[at]
    /** A new signature applies to all units, but not to visits of other days. */
    const signatures = (name: 'inspector_sign' | 'patient_sign', shown: string) => {
      const old = known?.[name] || ''
      const isNew = shown !== (first?.[name] ?? '')
      return {
        ofCard: isNew ? shown : old || shown,
        ofVisit: (own: string, date: string) => own || (isNew && date && date !== signedDay ? old : ''),
      }
    }
    const inspector = signatures('inspector_sign', card.inspectorSign)
    const patient = signatures('patient_sign', card.patientSign)
    return {
      num: known?.num ?? null,
      patient_id: device.orderId,
      patient_name: card.patientName,
      birth_date: card.birthDate,
      patient_phone: card.phone,
      check_date: device.checkDate,
      device_type: device.deviceType,
      device_number: device.managementNo || null,
      device_name: device.productName || null,
      contract_period: device.contractPeriod || null,
      flow_rate_lpm: known?.flow_rate_lpm ?? '',
      oxygen_concentration: known?.oxygen_concentration ?? '',
      alarm_working: known?.alarm_working ?? 1,
      actions_taken: known?.actions_taken ?? '',
      inspection_result: known?.inspection_result ?? '',
      inspector_sign: inspector.ofCard,
      patient_sign: patient.ofCard,
      edu_date: device.eduDate,
      perf_check_equipment: Number(device.equipment),
      perf_check_alarm: Number(device.alarm),
      perf_check_cleaning: Number(device.cleaning),
      edu_check_usage: Number(device.usage),
      edu_check_emergency: Number(device.emergency),
      edu_check_other: Number(device.other),
      install_date: device.installDate,
      retrieve_date: device.retrieveDate,
      notes: device.notes,
      provider_name: card.providerName || null,
      provider_phone: card.providerPhone || null,
      provider_callcenter: card.callCenter || null,
      visit_rows: device.visits
        .filter((visit) => !isBlankRow(visit))
        .map(({ providerSign, patientSign, ...visit }) => ({
          ...visit,
          inspectorSign: inspector.ofVisit(providerSign, visit.date),
          patientSign: patient.ofVisit(patientSign, visit.date),
        })),
    }
  })
}

/** Draws a signature that is stored as strokes. Any other content is rejected, as it could contain a script. */
function strokesToImage(strokes: string): string {
  try {
    const { d, width = 600, height = 200 } = JSON.parse(strokes)
    if (typeof d !== 'string' || !/^[MLHVCSQTAZ\d\s.,-]+$/i.test(d)) return ''
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${Number(width)} ${Number(height)}"><path d="${d}" fill="none" stroke="#000" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/></svg>`
    return `data:image/svg+xml;utf8,${encodeURIComponent(picture)}`
  } catch {
    return ''
  }
}

/** The visit's own signature, else that of the card if the visit has a date. */
export function visitSignature(own: string, date: string, ofCard: string): string {
  if (own.startsWith('data:image/')) return own
  return strokesToImage(own) || (date ? ofCard : '')
}
