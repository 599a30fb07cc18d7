import type { Tables } from '../engine'

export const staffTables: Tables = {
  /** A person who signs in with `user_id`. Without a company it is a super-administrator. */
  staff: {
    columns: { user_id: 'text', name: 'text', role: 'text', phone: 'text' },
    indexes: ['user_id'],
    defaults: {
      role: 'user',
      department: '',
      email: '',
      phone: '',
      bank_name: '',
      bank_number: '',
      bank_username: '',
      resident_number: '',
    },
    secret: ['password'],
  },
  /** A one-time permission to set a new password, given after id, name and phone were checked. */
  reset_proofs: { columns: { proof: 'text', staff_id: 'integer' }, shared: true },
}
