import { accepts, bytes, list, optional, record } from './path'

/** A virtual account as the bank's relay keeps it. */
export interface VirtualAccountRecord {
  /** Its number; where it has none yet, that of the transaction tells it apart. */
  REGSEQ?: number | string | null
  TRNO?: string | null
  /** Whom it was opened for. */
  CUSNM?: string | null
  MOBILENO?: string | null
  RESIDNO?: string | null
  /** What the insurer knows the customer by. */
  CONTENT1?: string | null
  /** The account's number, and its bank. */
  VANO?: string | null
  BNKCD?: string | number | null
  VANOBNKCD?: string | null
  PAYITEMNM?: string | null
  PAYITEMAMT?: number | string | null
  /** For the cash receipt. */
  RECEIPTNO?: string | null
  /** The remark that it was sent with. */
  txt?: string | null
  /** When it was asked for, "YYYYMMDD". */
  PAYMASDT?: string | null
  /** From when until when it takes money, "YYYYMMDD"; when the row was made. */
  RCPSTARTDT?: string | null
  RCPENDDT?: string | null
  CREATED_AT?: string | null
  /** Nothing while it is opened, "D000" once it is; anything else has failed, and the bank says why. */
  RESULTCD?: string | null
  RESULTMSG?: string | null
  /** Set once the money has come; the moment as "YYYYMMDDHHmmss". */
  REGDT?: string | null
  PAYDAY?: string | null
  /** How often the customer was told of it. */
  send_count?: number | null
}

/** The account numbers that the bank has given the company. */
export interface VirtualAccountPool {
  use_cnt?: number | null
  notuse_cnt?: number | null
  use_list: { CUSNM?: string | null; MOBILENO?: string | null; acc: string }[]
  notuse_list: { acc: string }[]
}

export interface VirtualAccountIssueRequest {
  cusnm: string
  mobile: string
  /** "신규생성" for a new one, else the number of the customer's own. */
  vano: string
  /** A moment, or "YYYYMMDD". */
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
  /** The number of the author; one without may be deleted by everybody. */
  user_id?: number | string | null
  user_name?: string | null
  created_at?: string | null
}

/** Why a row of a list of account numbers was not taken. */
export interface AccountNumberFault {
  row: number
  가상계좌?: string | null
  error?: string | null
}

/** What became of such a list. */
interface VirtualAccountUploadResult {
  total: number
  success: number
  failed: number
  errors?: AccountNumberFault[] | null
}

/** The company by its name, and by its number at the service. */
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
  'POST /virtualaccount/getacc': accepts<Owner>().returns({ data: record<VirtualAccountPool>() }),
  'POST /virtualaccount/search_customer': accepts<{ search: string; company: string }>().returns({
    data: list<VirtualAccountRecord>(),
  }),
  'POST /virtualaccount/mobile_check': accepts<{ mobile: string; company: string }>().returns({
    data: list<VirtualAccountRecord>(),
  }),
  'POST /virtualaccount/create': accepts<VirtualAccountIssueRequest & Owner>(),
  /** Tells the customer once more. */
  'POST /virtualaccount/resend': accepts<VirtualAccountIssueRequest & Owner>(),
  /** Asks the bank once more for one that it has refused. */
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
