import { accepts, list, optional, record } from './path'

export interface BankAccount {
  account_no: string
  bank_nm?: string
  /** The day from which the account's log is collected. */
  start_dt?: string | null
}

/** A transaction on the company's account, with the field names of the bank-log service. */
export interface BankLogRow {
  /** "YYYYMMDDHHmmss" */
  TransDT?: string
  Deposit?: string | number
  Withdraw?: string | number
  Balance?: string | number
  TransRemark1?: string
  TransOffice?: string
  TransType?: string
  Memo?: string
  TransRefKey?: string
  BankAccountNum?: string
}

interface BankLogPage {
  transactions?: BankLogRow[]
  maxPageNum?: number
}

/** A payment with a company card. The service may begin field names in upper or lower case. */
export interface CardLogRow {
  UseDate?: string
  UseAmount?: string | number
  InstallmentMonths?: string | number
  ApprovalNumber?: string
  MerchantName?: string
  CardType?: string
  CardNumber?: string
  Memo?: string
  TransactionType?: string
  [small: string]: unknown
}

interface CardLogPage {
  approvals?: CardLogRow[]
  maxPageNum?: number
}

export const bankLogPaths = {
  'GET /barobill/getBarobillInfo': accepts('companykey').returns({
    data: { barobillInfo: optional<{ bill_id?: string }>(), accountInfo: optional<BankAccount>() },
  }),
  'GET /barobill/getBarobillAccounts': accepts('companykey').returns({ data: list<BankAccount>() }),
  /** Days as "YYYYMMDD"; newest first with `orderDirection` 2. */
  'POST /barobill/GetPeriodBankAccountTransLog': accepts<{
    id: string
    bankAccountNum: string
    startDate: string
    endDate: string
    transDirection: 1
    countPerPage: number
    currentPage: number
    orderDirection: 1 | 2
  }>().returns({ data: optional<BankLogRow[] | (BankLogPage & { data?: BankLogPage })>() }),
  'POST /barobill/GetPeriodCardApprovalLog': accepts<{
    id: string
    cardNum: string
    startDate: string
    endDate: string
    countPerPage: number
    currentPage: number
    orderDirection: 1 | 2
  }>().returns({ data: optional<CardLogRow[] | (CardLogPage & { data?: CardLogPage })>() }),
  'POST /barobill/RegistBankAccountLogMemo': accepts<{
    bankAccountNum: string
    transRefKey?: string
    memo: string
  }>().edits(),
  'POST /barobill/RegistCardLogMemo': accepts<{ cardNum: string; useKey: string; memo: string }>().edits(),
  /** The service's own pages, where accounts and cards are added. */
  'GET /barobill/GetBankAccountManagementURL': accepts<{ userId: string }>('companykey').returns({
    data: record<{ url: string }>(),
  }),
  'GET /barobill/GetCardManagementURL': accepts<{ userId: string }>().returns({
    data: record<{ url: string }>(),
  }),
}
