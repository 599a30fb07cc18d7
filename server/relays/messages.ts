/*
 * Accepts text, picture and notice messages and faxes, and keeps the fax address book. `send`
 * builds one handler for each kind: it merges the fields, checks receiver, content and files,
 * looks for a repeated request number, and only then records the message with `sendOut`. A refused
 * request therefore leaves nothing in the journal. The lists of sent messages are not returned as
 * data but as the address of a page.
 */
import { digitsOf, refuse, unwrapped, type Call, type Route, type Row, type Upload } from '../engine'
import { branchRoutes } from './branches'
import { checkIssuer } from './e-documents'
import { sendOut, type Channel } from './journal'
import { pageUrl } from './pages'

/** Requests with files contain the other fields as JSON in `form`. */
function formOf({ sent }: Call): Row {
  if (typeof sent.form !== 'string') return sent
  try {
    // Fields from the JSON win over fields of the same name sent beside it.
    return { ...sent, ...JSON.parse(sent.form) }
  } catch {
    return refuse(400, '보낼 내용을 읽을 수 없습니다.', { fields: ['form'] })
  }
}

/**
 * The limit is inclusive: 20 files pass, 21 are refused.
 */
const FAX_FILES = 20
const PICTURE_BYTES = 300 * 1024

/**
 * Texts and notices pass without a check. A fax without files has already been refused in `send`.
 */
function checkFiles(kind: Channel, files: Upload[]): void {
  if (kind === 'fax' && files.length > FAX_FILES) refuse(400, '팩스 전송은 최대 20개 파일까지 가능합니다.')
  if (kind !== 'mms') return
  // Exactly one picture is accepted: none, a second one or another type gives the same refusal.
  const [picture, ...more] = files
  if (!picture || more.length || !/^image\/jpe?g$/.test(picture.type)) {
    refuse(400, 'JPEG 이미지 한 장만 보낼 수 있습니다.')
  }
  if (picture.size > PICTURE_BYTES) refuse(400, '이미지는 300KB까지 보낼 수 있습니다.')
}

/**
 * A message needs a receiver and a text, a fax needs files. Each request number is accepted once; a repeated request
 * gets 409 with the first receipt number.
 */
const send = (kind: Channel) => (call: Call) => {
  // The raw `form` text is dropped, so the recorded content holds its parsed fields without the
  // JSON they came from.
  const { form: _, ...content } = formOf(call)
  // `flat` accepts a list or a single object. Without either the result is `{}`, and the receiver
  // is then taken from `Receiver`. Only the first entry supplies receiver and name; the whole list
  // stays in `content`.
  const first: Row = [content.msgs ?? content.rcvs].flat()[0] ?? {}
  const receiver = digitsOf(first.rcv ?? content.Receiver)
  const text = content.Content ?? content.content ?? content.title ?? ''
  if (!receiver) refuse(400, '받는 번호가 없습니다.')
  if (kind === 'fax' ? !call.uploads.length : !String(text).trim()) refuse(400, '보낼 내용이 없습니다.')
  checkFiles(kind, call.uploads)
  const request_num = String(content.requestNum ?? content.RequestNum ?? '')
  // An empty request number skips the search, so requests without a number are never taken for
  // repeats. The search covers the sender's own company.
  const known = request_num && call.records.first('journal', { request_num })
  if (known) refuse(409, '이미 접수된 요청번호입니다.', { receiptNum: known.receipt_num })
  const receiver_name = first.rcvnm ?? content.ReceiverName ?? ''
  const message = { receiver, receiver_name, text, request_num, content }
  const { receipt_num } = sendOut(call, kind, message, call.uploads)
  return { code: 1, message: '접수되었습니다.', receiptNum: receipt_num, receiptNumList: [receipt_num] }
}

const template = {
  templateCode: '000000000001',
  templateName: '안내 메시지',
  template: '#{내용}',
  plusFriendID: '@demo',
}

/** Skips fax numbers that are already stored. */
function addAddresses({ records, input }: Call): Row {
  const entries: Row[] = input.entries ?? []
  // The filter also stores: each new entry is added while the list is being read, so a number that
  // occurs twice in one request is found the second time. Three complete entries with two equal
  // new numbers give 2 inserted and 1 skipped. Entries without name or number count as skipped.
  const fresh = entries.filter(({ name, fax_number }) => {
    if (!name || !fax_number || records.first('fax_addresses', { fax_number })) return false
    return records.add('fax_addresses', { name, fax_number })
  })
  return { data: { inserted: fresh.length, skipped: entries.length - fresh.length } }
}

function addAddress({ records, input }: Call): Row {
  const { name, fax_number } = input
  if (!name || !fax_number) refuse(400, '이름과 팩스번호를 입력해주세요.')
  return { data: records.add('fax_addresses', { name, fax_number }) }
}

/**
 * `kind` may name several kinds separated by commas, such as `sms,mms`; the page splits them.
 */
const sentList = (kind: string) => (call: Call) => ({ code: 1, url: pageUrl(call, kind) })

export const messageRoutes: Route[] = [
  { on: 'POST /popbill/sms/sendSMS', run: send('sms'), before: checkIssuer },
  { on: 'POST /popbill/mms/sendMMS', run: send('mms'), before: checkIssuer },
  { on: 'POST /popbill/kakao/sendATS', run: send('notice'), before: checkIssuer },
  { on: 'POST /popbill/fax/sendFax', run: send('fax'), before: checkIssuer },
  { on: 'GET /popbill/kakao/listATSTemplate', run: () => unwrapped([template]) },
  { on: 'GET /popbill/sms/getSentSMSListURL', run: sentList('sms,mms'), before: checkIssuer },
  { on: 'GET /popbill/kakao/getSentKakaoListURL', run: sentList('notice'), before: checkIssuer },
  { on: 'GET /popbill/fax/getSentListURL', run: sentList('fax'), before: checkIssuer },
  { on: 'GET /getFaxAddressBook', list: 'fax_addresses', sort: 'name' },
  { on: 'POST /addFaxAddress', run: addAddress },
  { on: 'POST /bulkAddFaxAddress', required: ['entries[]'], run: addAddresses },
  { on: 'DELETE /deleteFaxAddress/:id', remove: 'fax_addresses' },
  ...branchRoutes,
]
