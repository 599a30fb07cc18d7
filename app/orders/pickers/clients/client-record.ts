import type { ClientRecord } from '@bridge/server'
import { addressesOf } from '../../shared/addresses'
import type { PickedClient } from '../picked'

export type ClientType = 'all' | 'recipients' | 'b_recipients'
export const CLIENT_TYPES: { value: ClientType; label: string }[] = [
  { value: 'all', label: '전체' },
  { value: 'recipients', label: '급여' },
  { value: 'b_recipients', label: '비급여' },
]

/** The classes by which each type can be filtered. */
export const TARGETS: Record<ClientType, string[]> = {
  all: ['일반', '산소', '당뇨', '보장구', '기초', '감경', '의료급여', '차상위'],
  recipients: ['일반', '기초', '감경', '의료급여'],
  b_recipients: ['일반', '산소', '당뇨', '보장구', '기초', '의료급여', '차상위'],
}

const ORDINARY = '일반'

/** Clients outside the benefit are known by their kind and their eligibility, the ordinary ones left out. */
function targetLabel(record: ClientRecord): string {
  if (!record.isNonBenefit && record.type !== '비급여') return record.target || ''
  const special = [record.customer_type, record.sub_type].filter((name) => name && name !== ORDINARY)
  return special.join('-') || ORDINARY
}

export function toPickedClient(record: ClientRecord): PickedClient {
  return {
    name: record.name || '',
    number: record.number || '',
    target: targetLabel(record),
    customer_type: record.customer_type || ORDINARY,
    sub_type: record.sub_type || ORDINARY,
    address: record.address || '',
    guardname: record.guard_name || record.guardname || '',
    guardtarget: record.guard_target || record.guardtarget || '',
    manager: record.manager || '',
    phone1: record.phone1 || '',
    phone2: record.phone2 || '',
    id: record.id,
    company_id: record.company_id,
    user_id: record.user_id,
    address2: record.address2 || '',
    address_detail: record.address_detail || '',
    address_detail2: addressesOf(record).detailAddress2,
    address_num: record.address_num || '',
    bank_accout: record.bank_accout || '',
    bank_admin: record.bank_admin || '',
    bank_name: record.bank_name || '',
    bank_phone: record.bank_phone || '',
    bank_resident: record.bank_resident || '',
    center_name: record.center_name || '',
    gender: record.gender || '',
    guard_resident: record.guard_resident || '',
    memo: record.memo || '',
    msgno: record.msgno || '',
    ranker: record.ranker || '',
    rcgt: record.rcgt || '',
    sale: record.sale || 0,
    type: record.type || (record.isNonBenefit ? '비급여' : '급여'),
    source: record.source || 'b_recipients',
    created_at: record.created_at || '',
    remark: record.remark || '',
  }
}

/** A client as it leaves the picker: a copy that names no telephone twice. */
export const handedOver = (client: PickedClient): PickedClient => ({
  ...client,
  phone2: client.phone2 === client.phone1 ? '' : client.phone2,
})

/** Two people of one name differ in it; two entries of one person do not. */
export const clientKey = ({ name, number, id }: PickedClient): string => [name, number, id ?? ''].join('_')

export const isDiabetesClient = (client: PickedClient): boolean =>
  client.customer_type === '당뇨' || client.target.startsWith('당뇨')

/** The one or two classes that the list shows as badges. */
export function shownTargets({ type, target, customer_type, sub_type }: PickedClient): string[] {
  if (type === '급여') return [target]
  const isSpecial = customer_type !== ORDINARY
  if (type === '비급여' && isSpecial && sub_type !== ORDINARY) return [customer_type, sub_type]
  return [isSpecial ? customer_type : sub_type]
}

export function shownNumber(number: string): string {
  const digits = number.replace(/\D/g, '')
  return number.includes('-') || digits.length !== 13 ? number : `${digits.slice(0, 6)}-${digits.slice(6)}`
}
