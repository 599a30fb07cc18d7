import { digitsOf, type Table, type Tables } from '../engine'

/** The columns that all three kinds of claims have in common. */
const claim = (renames: Record<string, string>, status: string): Table => ({
  key: 'num',
  columns: { order_id: 'orders', name: 'text', number: 'text', digits: 'text', status: 'text' },
  indexes: ['order_id', 'companykey, digits'],
  defaults: { status },
  renames: { resident_number: 'number', ...renames },
  derived: (row) => ({ digits: digitsOf(row.number) }),
})

const licences = { doctor_license: 'doctor_number', specialist_license: 'specialist_number' }
const certificate = { certificate_name: 'certificate_id', cert_password: 'certificate_pw' }

export const claimTables: Tables = {
  oxygen_claims: claim({ ...licences, ...certificate }, '청구정보저장'),
  diabetes_claims: claim(
    {
      ...licences,
      prescription_date: 'diabetes_date',
      blood_sugar_count: 'blood_count',
      insulin_injection_count: 'insulin_count',
      tax_invoice_approval_number: 'tax_invoice',
      cash_receipt_approval_number: 'cash_receipt',
      lot: 'cgm_lot',
    },
    '청구정보저장',
  ),
  assistance_claims: claim({}, '청구정보저장'),
  claim_rejections: {
    key: 'num',
    columns: { order_id: 'orders', resolved: 'integer' },
    indexes: ['order_id'],
    defaults: { resolved: 0 },
  },
  /** An oxygen claim is stopped or resumed; the newest entry of an order decides. */
  claim_suspensions: { key: 'num', columns: { order_id: 'orders' }, indexes: ['order_id'] },
  /** `group_type` is "monthly", "basic" or "folder". */
  claim_groups: {
    key: 'group_id',
    columns: { oxygen_data_id: 'oxygen_claims', group_type: 'text', folder_id: 'claim_folders' },
    indexes: ['oxygen_data_id', 'folder_id'],
  },
  claim_folders: { columns: { parent_id: 'claim_folders' } },
  automation_failures: {
    key: 'num',
    columns: { claim_type: 'text', order_id: 'orders' },
    defaults: { claim_type: 'oxygen' },
  },
  batteries: { columns: { order_id: 'orders' } },
  /** Rows as read from the insurer's site, one list per tab. */
  insurer_rows: { columns: { tab: 'text' }, indexes: ['companykey, tab'], names: 'as sent' },
  /** Rows that a company has deleted here. The insurer's site still returns them. */
  insurer_file: { columns: { tab: 'text' }, indexes: ['companykey, tab'], names: 'as sent' },
  insurer_crawls: { columns: { tab: 'text' } },
  insurer_amounts: { columns: { year: 'integer', month: 'integer' } },
}
