import { list, maybe, record, takes } from './path'

/** A fax as the relay takes it: the text "form" beside its files. */
export interface FaxForm {
  snd: string
  sndnm: string
  rcvs: { rcv: string; rcvnm: string }[]
  /** At most 40 characters. */
  title: string
  /** "" is at once. */
  sndDT: string
  adsYN: boolean
  /** How many files. */
  fcnt: string
  requestNum: string
}

/** A message with a picture: the text "form" beside it. */
export interface PictureForm {
  snd: string
  sndnm: string
  content: string
  sndDT: string
  adsYN: boolean
  requestNum: string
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
export interface BranchFields {
  area: string
  name: string
  address: string
  fax: string
}

interface Account {
  CorpNum: string
  UserID: string
  company_bnum: string
}

const receipt = { receiptNum: maybe<string>(), receiptNumList: maybe<string[]>() }
const page = { url: maybe<string>(), message: maybe<string>() }

/** Messages and faxes, which the server hands on to the relay. It takes every request number once. */
export const messagePaths = {
  'POST /popbill/sms/sendSMS': takes<
    Account & {
      Sender: string
      SenderName: string
      Receiver: string
      ReceiverName: string
      Content: string
      RequestNum: string
    }
  >().gives(receipt),
  'POST /popbill/mms/sendMMS': takes<Account & { file: File; form: string }>(null, {
    sends: 'form',
    headers: { CorpNum: 'CorpNum', UserID: 'UserID' },
    query: ['CorpNum', 'UserID'],
  }).gives(receipt),
  'GET /popbill/kakao/listATSTemplate':
    takes<Omit<Account, 'company_bnum'>>().gives(list<{ templateCode: string }>()),
  'POST /popbill/kakao/sendATS': takes<
    Account & {
      templateCode: string
      snd: string
      content: string
      altContent: string
      altSendType: 'A'
      sndDT: string
      requestNum: string
      btns: []
      msgs: { rcv: string; rcvnm: string }[]
    }
  >().gives(receipt),
  'POST /popbill/fax/sendFax': takes<{ UserID: string; form: string; company_bnum?: string; file: File[] }>(
    null,
    { sends: 'form', headers: { 'x-pb-userid': 'UserID' } },
  ).gives(receipt),

  'GET /popbill/getAccessURL': takes<Account>().gives(page),
  'GET /popbill/sms/getSentSMSListURL': takes<Account>().gives(page),
  'GET /popbill/kakao/getSentKakaoListURL': takes<Account>().gives(page),
  'GET /popbill/fax/getSentListURL': takes<Account>().gives(page),

  'GET /getFaxAddressBook': takes('companykey').gives({ data: list<FaxAddress>() }),
  'POST /addFaxAddress': takes<{ name: string; fax_number: string }>('companykey').gives({
    data: record<FaxAddress>(),
  }),
  'POST /bulkAddFaxAddress': takes<{ entries: { name: string; fax_number: string }[] }>('companykey').gives({
    data: record<{ inserted: number; skipped: number }>(),
  }),
  'DELETE /deleteFaxAddress/:id': takes('companykey'),

  'GET /getBranch': takes<{ query: string }>().gives({ data: list<InsurerBranch>() }),
  'POST /registerBranch': takes<BranchFields>(),
  'POST /editBranch/:num': takes<BranchFields>(),
  'DELETE /deleteBranch/:num': takes(),
}
