import type { Tables } from '../engine'

export const relayTables: Tables = {
  /** Issued tax invoices, cash receipts and statements. `record` is the document. */
  e_documents: {
    columns: { kind: 'text', mgt_key: 'text', state: 'text', day: 'text' },
    indexes: ['companykey, kind, mgt_key'],
  },
  bulk_submissions: { columns: { submit_id: 'text' }, names: 'as sent' },
  /** Outgoing messages, see `sendOut`. */
  journal: {
    columns: { kind: 'text', receiver: 'text', receipt_num: 'text', request_num: 'text' },
    indexes: ['companykey, request_num'],
  },
  fax_addresses: { columns: { name: 'text', fax_number: 'text' } },
  /** Branch offices of the insurer. Entries without a company are shared, see `branches.ts`. */
  insurer_branches: {
    key: 'num',
    columns: { area: 'text', name: 'text', address: 'text', instead_of: 'integer' },
  },
}
