/*
 * Describes the clients table: its columns, indexes, default values and the columns computed from
 * other fields. The list, the counts and the duplicate check in the routes work with these
 * computed values, so a change of their format affects them too.
 */
import { wholeNumber, withoutSpaces } from '@bridge/imports/person'
import { digitsOf, type Row, type Tables } from '../engine'

/** Classes for the list filter: the target of a benefit client, category and eligibility of others. */
function classesOf({ type, target, customer_type, sub_type }: Row): string {
  if (type === '급여') return target ?? ''
  // 산소 with 기초 gives "산소 기초", 일반 with 차상위 just "차상위". The category must stay first, since the
  // counts use the first word.
  const special = [customer_type, sub_type].filter((name) => name && name !== '일반')
  return special.length ? special.join(' ') : '일반'
}

export const clientTables: Tables = {
  clients: {
    columns: {
      type: 'text',
      name: 'text',
      number: 'text',
      target: 'text',
      customer_type: 'text',
      sub_type: 'text',
      digits: 'text',
      plain_name: 'text',
      whole_number: 'text',
      phones: 'text',
      classes: 'text',
    },
    indexes: ['companykey, digits', 'companykey, plain_name', 'companykey, whole_number'],
    defaults: {
      type: '비급여',
      number: '',
      target: '',
      customer_type: '일반',
      sub_type: '일반',
      phone1: '',
      phone2: '',
      guard_name: '',
      guard_target: '',
      manager: '',
      address: '',
      address_detail: '',
      address2: '',
      address_detail2: '',
      address_num: '',
      center_name: '',
      remark: '',
    },
    // The space in `phones` keeps a search from matching across the end of one telephone and the
    // start of the next.
    derived: (row) => ({
      digits: digitsOf(row.number),
      plain_name: withoutSpaces(row.name),
      whole_number: wholeNumber(row.number),
      phones: `${digitsOf(row.phone1)} ${digitsOf(row.phone2)}`,
      classes: classesOf(row),
    }),
  },
}
