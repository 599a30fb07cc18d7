import { accepts, bytes, list, optional, record } from './path'

/** A virtual account in the records of the bank's relay. */
export interface VirtualAccountRecord {
  /** The account's id. As long as it has none, `TRNO` identifies it. */
  REGSEQ?: number | string | null
  TRNO?: string | null
  /** The customer. */
  CUSNM?: string | null
  MOBILENO?: string | null
  RESIDNO?: string | null
  /** The number by which the insurer knows the customer. */
  CONTENT1?: string | null
  /** The account's number, and its bank. */
  VANO?: string | null
  BNKCD?: string | number | null
  VANOBNKCD?: string | null
  PAYITEMNM?: string | null
  PAYITEMAMT?: number | string | null
  /** For the cash receipt. */
  RECEIPTNO?: string | null
  /** The remark in the message to the customer. */
  txt?: string | null
  /** When it was requested, "YYYYMMDD". */
  PAYMASDT?: string | null
  /** The period in which it accepts payments, "YYYYMMDD", and when the row was created. */
  RCPSTARTDT?: string | null
  RCPENDDT?: string | null
  CREATED_AT?: string | null
  /** Empty while it is being opened, "D000" when it is open. Other values mean a failure, explained in `RESULTMSG`. */
  RESULTCD?: string | null
  RESULTMSG?: string | null
  /** `REGDT` is set after the payment; `PAYDAY` is its time, "YYYYMMDDHHmmss". */
  REGDT?: string | null
  PAYDAY?: string | null
  /** Number of messages about it to the customer. */
  send_count?: number | null
}

/** The account numbers that the bank has assigned to the company. */
const pool = {
  use_cnt: optional<number>(),
  notuse_cnt: optional<number>(),
  use_list: list<{ CUSNM?: string | null; MOBILENO?: string | null; acc: string }>(),
  notuse_list: list<{ acc: string }>(),
}
export type VirtualAccountPool = typeof pool

export interface VirtualAccountIssueRequest {
  cusnm: string
  mobile: string
  /** "신규생성" for a new number, else the customer's existing one. */
  vano: string
  /** A timestamp or "YYYYMMDD". */
  edate: string
  payitemnm: string
  payamt: number
  payreceiptno: string
  remark: string
  content1?: string
  bank_name?: string
  bank_username?: string
  /** The login id and name of the sender. */
  id: string
  user_name: string
}

export interface VirtualAccountComment {
  id: number
  txt: string
  /** The author's number. Every user may delete a comment without one. */
  user_id?: number | string | null
  user_name?: string | null
  created_at?: string | null
}

/** An invalid row in an uploaded list of account numbers. */
export interface AccountNumberFault {
  row: number
  가상계좌?: string | null
  error?: string | null
}

/** The result of uploading such a list. */
interface VirtualAccountUploadResult {
  total: number
  success: number | string
  failed: number
  errors?: AccountNumberFault[] | null
}

/** The company's name, and its id at the service. */
interface Owner {
  company: string
  thebill_id: string
}

export const virtualAccountPaths = {
  'POST /virtualaccount/getlist': accepts<{
    search: string
    /** "YYYY-MM-DD" */
    sdate: string
    edate: string
    status: string
    paymentType?: string
    page?: number
    rows?: number
    company: string
  }>().returns({ data: list<VirtualAccountRecord>() }),
  'POST /virtualaccount/getacc': accepts<Owner>().returns({ data: pool }),
  'POST /virtualaccount/search_customer': accepts<{ search: string; company: string }>().returns({
    data: list<VirtualAccountRecord>(),
  }),
  'POST /virtualaccount/mobile_check': accepts<{ mobile: string; company: string }>().returns({
    data: list<VirtualAccountRecord>(),
  }),
  'POST /virtualaccount/create': accepts<VirtualAccountIssueRequest & Owner>(),
  /** Sends the message to the customer again. */
  'POST /virtualaccount/resend': accepts<VirtualAccountIssueRequest & Owner>(),
  /** Requests an account again that the bank has refused. */
  'POST /virtualaccount/resend_and_recreate': accepts<VirtualAccountIssueRequest & Owner>(),
  'POST /virtualaccount/delete': accepts<Owner & { vkey: number | string }>(),
  'GET /virtualaccount/comments': accepts<{ vkey: number | string; company: string }>().returns({
    data: optional<VirtualAccountComment[]>(),
  }),
  'POST /virtualaccount/comments': accepts<{
    vkey: number | string
    company: string
    txt: string
    user_id: number | null
    user_name: string
  }>(),
  'DELETE /virtualaccount/comments/:id': accepts<{ company: string; user_id?: number }>(),
  'POST /virtualaccount/upload': accepts<{ excelFile: File; company: string }>(null, {
    sends: 'form',
  }).returns({
    data: record<VirtualAccountUploadResult>(),
  }),
  'POST /downloadVirtualExcel': accepts<{ data: readonly VirtualAccountRecord[] }>().returns(bytes()),
}
