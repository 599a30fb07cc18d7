import type { ClientFields, ClientRecord } from '@bridge/server'
import { $format, compactResidentNumber } from '@/core'

/** Non-benefit clients have a category and an eligibility. Benefit clients have a `target` instead. */
export const ORDINARY = '일반'
export const CATEGORIES = [ORDINARY, '산소', '보장구', '당뇨']
export const ELIGIBILITIES = [ORDINARY, '기초', '차상위', '의료급여']
export const RELATIONS = ['본인', '배우자', '자녀', '부모', '기타']

export function eligibilitiesOf(category: string): string[] {
  if (category === ORDINARY) return [ORDINARY]
  return category === '산소' ? ELIGIBILITIES.filter((one) => one !== '의료급여') : ELIGIBILITIES
}

/** The eligibility after a change of category. */
export const normalizeSubType = (category: string, eligibility: string): string =>
  category === ORDINARY || (category === '산소' && eligibility === '의료급여') ? ORDINARY : eligibility

/** The eligibility of an oxygen client by benefit class. 의료급여 is claimed like 기초. */
export const OXYGEN_ELIGIBILITIES = { 일반: ORDINARY, 기초: '기초', 감경: '차상위', 의료급여: '기초' }

type Classes = Pick<ClientRecord, 'type' | 'isNonBenefit' | 'target' | 'customer_type' | 'sub_type'>

export const isBenefitClient = ({ type, isNonBenefit }: Classes): boolean =>
  type ? type === '급여' : !isNonBenefit

/** One or two classes to show. "일반" (ordinary) is shown only alone. */
export function classesOf(client: Classes): string[] {
  if (isBenefitClient(client)) return [client.target ?? '']
  const special = [client.customer_type, client.sub_type].filter((name) => !!name && name !== ORDINARY)
  return special.length ? (special as string[]) : [ORDINARY]
}

const textOf = (...spellings: unknown[]): string =>
  String(spellings.find((value) => value !== undefined && value !== null) ?? '')

/** The editable fields of a record, which may use any of the server's field names. */
export const clientFields = (client: Partial<ClientRecord>): ClientFields => ({
  name: textOf(client.name),
  number: textOf(client.number),
  customer_type: client.customer_type || ORDINARY,
  sub_type: client.sub_type || ORDINARY,
  manager: textOf(client.manager),
  guard_name: textOf(client.guard_name, client.guardname),
  guard_target: textOf(client.guard_target, client.guardtarget),
  phone1: textOf(client.phone1),
  phone2: textOf(client.phone2),
  address: textOf(client.address),
  address_detail: textOf(client.address_detail),
  address_num: textOf(client.address_num),
  address2: textOf(client.address2),
  address_detail2: textOf(client.address_detail2, client.address2Detail),
  remark: textOf(client.remark),
})

/** The fields as the server stores them: trimmed, with null for an empty text. */
export function storedFields({ name, customer_type, sub_type, ...others }: ClientFields) {
  const optional = Object.entries(others).map(([field, text]) => [field, text.trim() || null])
  return {
    name: name.trim(),
    customer_type: customer_type || ORDINARY,
    sub_type: sub_type || ORDINARY,
    ...(Object.fromEntries(optional) as Record<keyof typeof others, string | null>),
  }
}

/** "5001011000001" → "500101-1000001". A care certificate number has no hyphen. */
export function formatNumber(number: string | null | undefined): string {
  const compact = compactResidentNumber(number)
  return compact.length === 13 ? `${compact.slice(0, 6)}-${compact.slice(6)}` : compact
}

/** Both telephone numbers, without duplicates. */
export const phonesOf = ({ phone1, phone2 }: Pick<ClientRecord, 'phone1' | 'phone2'>): string[] => [
  ...new Set([phone1, phone2].map($format.phone).filter(Boolean)),
]
