import type { ClientFields, ClientRecord } from '@bridge/server'
import { compactResidentNumber } from '@/core'

/** What a client is, on every screen: two kinds of people, and for those outside the benefit a category with its eligibilities. */
export const ORDINARY = '일반'
export const CATEGORIES = [ORDINARY, '산소', '보장구', '당뇨']
export const ELIGIBILITIES = [ORDINARY, '기초', '차상위', '의료급여']
export const RELATIONS = ['본인', '배우자', '자녀', '부모', '기타']

/** The eligibilities that a category knows. */
export function eligibilitiesOf(category: string): string[] {
  if (category === ORDINARY) return [ORDINARY]
  return category === '산소' ? ELIGIBILITIES.filter((one) => one !== '의료급여') : ELIGIBILITIES
}

/** What becomes of an eligibility when the category is changed. */
export const normalizeSubType = (category: string, eligibility: string): string =>
  category === ORDINARY || (category === '산소' && eligibility === '의료급여') ? ORDINARY : eligibility

/** How an oxygen client is registered who was asked for the class of a benefit: 의료급여 is claimed as 기초 is. */
export const OXYGEN_ELIGIBILITIES = { 일반: ORDINARY, 기초: '기초', 감경: '차상위', 의료급여: '기초' }

type Classes = Pick<ClientRecord, 'type' | 'isNonBenefit' | 'target' | 'customer_type' | 'sub_type'>

export const isBenefitClient = ({ type, isNonBenefit }: Classes): boolean =>
  type ? type === '급여' : !isNonBenefit

/** The one or two classes by which a client is known: what is ordinary goes without saying. */
export function classesOf(client: Classes): string[] {
  if (isBenefitClient(client)) return [client.target ?? '']
  const special = [client.customer_type, client.sub_type].filter((name) => !!name && name !== ORDINARY)
  return special.length ? (special as string[]) : [ORDINARY]
}

const textOf = (...spellings: unknown[]): string =>
  String(spellings.find((value) => value !== undefined && value !== null) ?? '')

/** What people write about a client, whatever the server calls it. */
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

/** The same as it is stored: without blanks around it, and nothing where nothing stands. */
export function storedFields({ name, customer_type, sub_type, ...others }: ClientFields) {
  const optional = Object.entries(others).map(([field, text]) => [field, text.trim() || null])
  return {
    name: name.trim(),
    customer_type: customer_type || ORDINARY,
    sub_type: sub_type || ORDINARY,
    ...(Object.fromEntries(optional) as Record<keyof typeof others, string | null>),
  }
}

/** A resident number with its hyphen, a recognition number as it is. */
export function formatNumber(number: string | null | undefined): string {
  const compact = compactResidentNumber(number)
  return compact.length === 13 ? `${compact.slice(0, 6)}-${compact.slice(6)}` : compact
}

/** A telephone number in groups, whatever stands between them; of any other length it stays in one piece. */
export function formatPhone(phone: string | null | undefined): string {
  const compact = (phone ?? '').replace(/[\s-]/g, '')
  return compact
    .replace(/^(02)(\d{3,4})(\d{4})$/, '$1-$2-$3')
    .replace(/^(\d{3})(\d{3,4})(\d{4})$/, '$1-$2-$3')
}

/** Both telephone numbers, one of them where they are the same. */
export const phonesOf = ({ phone1, phone2 }: Pick<ClientRecord, 'phone1' | 'phone2'>): string[] => [
  ...new Set([phone1, phone2].map(formatPhone).filter(Boolean)),
]
