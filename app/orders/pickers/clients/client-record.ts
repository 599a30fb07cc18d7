/*
 * Turns a stored client record into the flat client that the pickers pass on, and derives the key
 * and the diabetes check from that shape. Gaps in many optional fields become empty strings or
 * zero, so code that receives a picked client needs no null checks for them. The filter classes
 * depend on the chosen type, and a class valid for one type may be absent from another.
 */
import type { ClientRecord } from '@bridge/server'
import { classesOf, clientFields, isBenefitClient } from '@/clients'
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

export function toPickedClient(record: ClientRecord): PickedClient {
  // The two guard fields are taken out because they go on under other names; left in the rest,
  // they would appear twice.
  const { guard_name, guard_target, ...own } = clientFields(record)
  return {
    ...own,
    target: classesOf(record).join('-'),
    guardname: guard_name,
    guardtarget: guard_target,
    id: record.id,
    company_id: record.company_id,
    user_id: record.user_id,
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
    type: isBenefitClient(record) ? '급여' : '비급여',
    source: record.source || 'b_recipients',
    created_at: record.created_at || '',
  }
}

/** Copies the client for the opener. */
export const withoutRepeatedPhone = (client: PickedClient): PickedClient => ({
  ...client,
  phone2: client.phone2 === client.phone1 ? '' : client.phone2,
})

/** Differs for people of the same name. */
export const clientKey = ({ name, number, id }: PickedClient): string => [name, number, id ?? ''].join('_')

/**
 * Classes are joined with "-", so '당뇨-기초' passes by its first class, while '기초-당뇨' passes only
 * through customer_type.
 */
export const isDiabetesClient = (client: PickedClient): boolean =>
  client.customer_type === '당뇨' || client.target.startsWith('당뇨')
