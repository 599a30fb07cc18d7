import type { Tables } from '../engine'

export const paymentTables: Tables = {
  ledger_entries: { key: 'num', columns: { paid_at: 'text' }, names: 'camel' },
  /** Members of the automatic transfer (CMS). `status`: 0 waiting, 1 registered, 2 failed, 3 ended. */
  cms_members: {
    columns: { member_id: 'text', status: 'integer', client_id: 'clients' },
    indexes: ['member_id'],
    defaults: { status: 0, bank_cd: '', account_no: '', account_name: '', id_no: '', hp_no: '', email: '' },
  },
  /** `status`: 0 waiting, 1 done, 2 failed, 3 being cancelled, 4 cancelled. */
  cms_withdrawals: {
    columns: { member_id: 'text', withdraw_date: 'text', message_no: 'text', status: 'integer' },
    defaults: { status: 0 },
  },
  cms_agreements: { columns: { member_id: 'text' } },
  /** Issued virtual accounts, with the field names of the service. */
  virtual_accounts: {
    key: 'REGSEQ',
    names: 'as sent',
    columns: {
      CUSNM: 'text',
      MOBILENO: 'text',
      VANO: 'text',
      PAYMASDT: 'text',
      RESULTCD: 'text',
      REGDT: 'text',
    },
    defaults: { RESIDNO: '', RESULTCD: null, RESULTMSG: '', REGDT: null, PAYDAY: null, send_count: 1 },
  },
  /** Account numbers that the bank gave the company for customers. */
  virtual_account_numbers: { columns: { acc: 'text' } },
  virtual_account_comments: { columns: { vkey: 'text' } },
  reminder_settings: {
    defaults: { enabled: 0, exclude_holiday: 1, max_count: 7, send_hour: 10, send_minute: 0 },
  },
  bank_accounts: { columns: { account_no: 'text' } },
  /** `TransDT` is "YYYYMMDDHHmmss". */
  bank_transactions: {
    columns: { BankAccountNum: 'text', TransDT: 'text', TransRefKey: 'text' },
    names: 'as sent',
    indexes: ['companykey, TransDT'],
  },
  card_approvals: {
    columns: { CardNumber: 'text', UseDate: 'text', ApprovalNumber: 'text' },
    names: 'as sent',
  },
}
