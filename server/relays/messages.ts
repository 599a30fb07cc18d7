import { bare, refuse, type Call, type Route, type Row } from '../engine'
import { branchRoutes } from './branches'
import { checkIssuer } from './e-documents'
import { pageAddress } from './pages'

/** The fields of a message: beside its files they come as one text. */
function formOf({ sent }: Call): Row {
  if (typeof sent.form !== 'string') return sent
  try {
    return { ...sent, ...JSON.parse(sent.form) }
  } catch {
    return refuse(400, '보낼 내용을 읽을 수 없습니다.', { fields: ['form'] })
  }
}

/** Notes a message; nobody receives anything. */
const send = (kind: string) => (call: Call) => {
  const { form: _, ...content } = formOf(call)
  const receipt_num = `${Date.now()}${Math.floor(Math.random() * 900 + 100)}`
  const { id } = call.records.add('sent_messages', { kind, receipt_num, sender: call.user.name, content })
  for (const file of call.uploads) call.files.keep(file, { kind: 'message', owner: id })
  return { code: 1, message: '접수되었습니다.', receiptNum: receipt_num, receiptNumList: [receipt_num] }
}

const template = {
  templateCode: '000000000001',
  templateName: '안내 메시지',
  template: '#{내용}',
  plusFriendID: '@demo',
}

/** The insurer's fax numbers that a company wrote down; a known number is not entered twice. */
function addAddresses({ records, input }: Call): Row {
  const entries: Row[] = input.entries ?? []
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

const sentList = (call: Call) => ({ code: 1, url: pageAddress(call, 'messages') })

export const messageRoutes: Route[] = [
  { on: 'POST /popbill/sms/sendSMS', needs: ['Receiver', 'Content'], run: send('sms'), before: checkIssuer },
  { on: 'POST /popbill/mms/sendMMS', run: send('mms'), before: checkIssuer },
  { on: 'POST /popbill/kakao/sendATS', run: send('notice'), before: checkIssuer },
  { on: 'POST /popbill/fax/sendFax', run: send('fax'), before: checkIssuer },
  { on: 'GET /popbill/kakao/listATSTemplate', run: () => bare([template]) },
  { on: 'GET /popbill/sms/getSentSMSListURL', run: sentList, before: checkIssuer },
  { on: 'GET /popbill/kakao/getSentKakaoListURL', run: sentList, before: checkIssuer },
  { on: 'GET /popbill/fax/getSentListURL', run: sentList, before: checkIssuer },
  { on: 'GET /getFaxAddressBook', list: 'fax_addresses', sort: 'name' },
  { on: 'POST /addFaxAddress', run: addAddress },
  { on: 'POST /bulkAddFaxAddress', needs: ['entries[]'], run: addAddresses },
  { on: 'DELETE /deleteFaxAddress/:id', remove: 'fax_addresses' },
  ...branchRoutes,
]
