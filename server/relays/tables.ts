import type { Tables } from '../engine'

export const relayTables: Tables = {
  /** Tax invoices, cash receipts and statements as they were issued; `record` is the document as it was sent. */
  e_documents: {
    columns: { kind: 'text', mgt_key: 'text', state: 'text', day: 'text' },
    indexes: ['companykey, kind, mgt_key'],
  },
  bulk_submissions: { columns: { submit_id: 'text' }, names: 'as sent' },
  /** What a real server would have sent to somebody: see `sendOut`. */
  journal: {
    columns: { kind: 'text', receiver: 'text', receipt_num: 'text', request_num: 'text' },
    indexes: ['companykey, request_num'],
  },
  fax_addresses: { columns: { name: 'text', fax_number: 'text' } },
  /** Branch offices of the insurer: those of no company are there for all; see `branches.ts`. */
  insurer_branches: {
    key: 'num',
    columns: { area: 'text', name: 'text', address: 'text', instead_of: 'integer' },
  },
}
