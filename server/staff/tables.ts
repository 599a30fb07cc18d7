import type { Tables } from '../engine'

export const staffTables: Tables = {
  /** A person who signs in with `userId`. Without a company it is a super-administrator. */
  staff: {
    columns: { userId: 'text', name: 'text', role: 'text', phone: 'text' },
    indexes: ['userId'],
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
    names: 'as sent',
    secret: ['password'],
  },
  /** A one-time permission to set a new password, given after id, name and phone were checked. */
  reset_proofs: { columns: { proof: 'text', staff_id: 'integer' }, shared: true },
  /** Sessions whose user has signed out. `until` is the expiry of their tokens, in seconds. */
  ended_sessions: { columns: { session: 'text', until: 'integer' }, indexes: ['session'], shared: true },
}
