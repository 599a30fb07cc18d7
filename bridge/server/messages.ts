/*
 * Describes the requests that send texts, pictures, templated messages and faxes through the
 * relay, and those that keep the fax address book and the insurer's branches. Picture and fax
 * requests are forms: their details travel as JSON text in `form` beside the files, so the
 * compiler cannot check that text against `PictureForm` or `FaxForm` and the caller must build it
 * from them. The send paths share one reply shape, and the paths that return a page URL share
 * another.
 */
import { accepts, list, optional, record } from './path'

/** Sent to the relay as JSON in the field `form`, beside the files. */
export interface FaxForm {
  snd: string
  sndnm: string
  rcvs: { rcv: string; rcvnm: string }[]
  /** At most 40 characters. */
  title: string
  /** "" sends it at once. */
  sndDT: string
  adsYN: boolean
  /** Number of files. */
  fcnt: string
  requestNum: string
}

/** Sent to the relay as JSON in the field `form`, beside the image. */
export interface PictureForm {
  snd: string
  sndnm: string
  content: string
  sndDT: string
  adsYN: boolean
  requestNum: string
  /**
   * An entry names a recipient but has no text of its own, so `content` above is the same for all
   * of them.
   */
  msgs: { rcv: string; rcvnm: string }[]
}

export interface FaxAddress {
  id: number
  name: string
  fax_number: string
}

/** A branch office of the insurer. */
export interface InsurerBranch {
  num: number
  /** The regional headquarters. */
  area?: string | null
  name: string
  address?: string | null
  fax?: string | null
}
/**
 * All four fields are required strings for both registering and editing, so a null or absent
 * `area`, `address` or `fax` of an `InsurerBranch` must become a string first.
 */
export interface BranchFields {
  area: string
  name: string
  address: string
  fax: string
}

/**
 * The fax path does not use this type: it takes no `CorpNum`, and `company_bnum` is optional
 * there.
 */
interface Account {
  CorpNum: string
  UserID: string
  company_bnum: string
}

/**
 * Both fields are optional, so a caller must cope with a reply that has one number, a list, or
 * neither.
 */
const receipt = { receiptNum: optional<string>(), receiptNumList: optional<string[]>() }
const page = { url: optional<string>(), message: optional<string>() }

/** Messages and faxes, which the server forwards to the relay. The relay accepts each request number once. */
export const messagePaths = {
  'POST /popbill/sms/sendSMS': accepts<
    Account & {
      Sender: string
      SenderName: string
      Receiver: string
      ReceiverName: string
      Content: string
      RequestNum: string
    }
  >().returns(receipt),
  'POST /popbill/mms/sendMMS': accepts<Account & { file: File; form: string }>(null, {
    sends: 'form',
    headers: { CorpNum: 'CorpNum', UserID: 'UserID' },
    query: ['CorpNum', 'UserID'],
  }).returns(receipt),
  'GET /popbill/kakao/listATSTemplate':
    accepts<Omit<Account, 'company_bnum'>>().returns(list<{ templateCode: string }>()),
  'POST /popbill/kakao/sendATS': accepts<
    Account & {
      templateCode: string
      snd: string
      content: string
      altContent: string
      altSendType: 'A'
      sndDT: string
      requestNum: string
      /**
       * The empty tuple type allows only `[]`, so adding a button means changing this type first.
       */
      btns: []
      msgs: { rcv: string; rcvnm: string }[]
    }
  >().returns(receipt),
  'POST /popbill/fax/sendFax': accepts<{ UserID: string; form: string; company_bnum?: string; file: File[] }>(
    null,
    { sends: 'form', headers: { 'x-pb-userid': 'UserID' } },
  ).returns(receipt),

  'GET /popbill/getAccessURL': accepts<Account>().returns(page),
  'GET /popbill/sms/getSentSMSListURL': accepts<Account>().returns(page),
  'GET /popbill/kakao/getSentKakaoListURL': accepts<Account>().returns(page),
  'GET /popbill/fax/getSentListURL': accepts<Account>().returns(page),

  'GET /getFaxAddressBook': accepts('companykey').returns({ data: list<FaxAddress>() }),
  'POST /addFaxAddress': accepts<{ name: string; fax_number: string }>('companykey').returns({
    data: record<FaxAddress>(),
  }),
  'POST /bulkAddFaxAddress': accepts<{ entries: { name: string; fax_number: string }[] }>(
    'companykey',
  ).returns({
    data: record<{ inserted: number; skipped: number }>(),
  }),
  'DELETE /deleteFaxAddress/:id': accepts('companykey'),

  'GET /getBranch': accepts<{ query: string }>().returns({ data: list<InsurerBranch>() }),
  'POST /registerBranch': accepts<BranchFields>(),
  'POST /editBranch/:num': accepts<BranchFields>().edits(),
  'DELETE /deleteBranch/:num': accepts(),
}
