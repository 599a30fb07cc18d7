/*
 * Stores first consultations, ties them to clients, and lists or deletes them. Saving strips the
 * field prefix, checks the name, may find or create a client, and adds the record last, so that it
 * carries the client's id. Listing turns the stored columns back into camel case.
 */
import { wholeNumber } from '@bridge/imports/person'
import {
  digitsOf,
  inCamelCase,
  refuse,
  writableFields,
  type Call,
  type Route,
  type Row,
  type Tables,
} from '../engine'
import { addClient } from '../clients/client'
import { clientOf } from '../effects/clients'

export const intakeTables: Tables = {
  /** First consultations. Customer fields are stored without the prefix "patient". */
  intake_records: { columns: { recipient_id: 'clients' } },
}

const categories: Record<string, string> = { oxygen: '산소', diabetes: '당뇨', assistive: '보장구' }
const eligibilities: Record<string, string> = {
  general: '일반',
  chasangwi: '차상위',
  basic: '기초',
  medical: '의료급여',
}

/** Stores the consultation. A new customer with a complete number or a phone becomes a client. */
function save(call: Call): Row {
  const { records } = call
  const record = Object.fromEntries(
    Object.entries(writableFields(call, 'intake_records')).map(([name, value]) => [
      name.replace(/^patient_/, ''),
      value,
    ]),
  )
  if (!String(record.name ?? '').trim()) refuse(400, '고객명을 입력해주세요.')
  // The client may have been deleted meanwhile.
  if (!records.get('clients', record.recipient_id)) delete record.recipient_id
  const person = { name: record.name, number: record.resident_number, phone: record.phone }
  // A phone needs only some digits to count. A new customer with neither is kept in the
  // consultation alone, without a client.
  const isIdentifiable = wholeNumber(person.number) || digitsOf(person.phone)
  if (record.is_new && isIdentifiable) {
    // A client found by `clientOf` is reused, and one is added only when there is none. Unlisted
    // category and eligibility codes become '일반'.
    const client =
      clientOf(records, person) ??
      addClient(records, {
        name: record.name,
        number: record.resident_number,
        phone1: record.phone,
        phone2: record.guardian_phone,
        address_num: record.zip_code,
        address: record.address,
        address_detail: record.address_detail,
        customer_type: categories[record.purchase_type] ?? '일반',
        sub_type: eligibilities[record.eligibility] ?? '일반',
      })
    record.recipient_id = client.id
  }
  records.add('intake_records', record)
  return { message: '상담 기록이 저장되었습니다.' }
}

function list({ records, input }: Call): Row {
  // A missing, zero or non-numeric limit gives 10. The highest ids come first.
  const rows = records.list('intake_records', {}, { sort: 'id desc', limit: Number(input.limit) || 10 })
  // The slice drops the year and the seconds: '2025-03-09 14:05:33' becomes '03-09 14:05'.
  return {
    data: rows.map((row) => ({
      ...inCamelCase(row),
      isNew: Boolean(row.is_new),
      time: row.created_at.slice(5, 16),
    })),
  }
}

export const intakeRoutes: Route[] = [
  { on: 'POST /intake/save', run: save },
  { on: 'POST /intake/list', run: list },
  { on: 'POST /intake/delete/:id', remove: 'intake_records' },
  {
    on: 'POST /intake/deleteAll',
    run: ({ records }) => ({
      message: `${records.remove('intake_records', {})}건의 응대 이력이 삭제되었습니다.`,
    }),
  },
]
