import type { FaxForm, PictureForm } from '@bridge/server'
import {
  $globalState,
  ask,
  companyKey,
  fingerprintOf,
  isDemoAccount,
  isOutcomeUnknown,
  pendingWrites,
  refusalOf,
  RefusedPayload,
} from '@/core'
import { digitsOf } from '@/core/text/digits'
import { relayAccount } from '../issuing'

/** Text messages, messages with a picture, notices by Kakao, and faxes. */
type MessageKind = 'SMS' | 'MMS' | 'ATS' | 'FAX'
interface Receiver {
  name: string
  number: string
}
/** Some responses contain the number only in the list. */
interface Receipt {
  receiptNum?: string | null
  receiptNumList?: string[] | null
}

export const FAX_TITLE_MAX = 40
export const FAX_FILES_MAX = 20
export const TOO_MANY_FAX_FILES = `팩스 전송은 최대 ${FAX_FILES_MAX}개 파일까지 가능합니다.`

export const DEMO_SENDS_NOTHING = '시연용 계정에서는 문자와 팩스를 보내지 않습니다.'

/**
 * False for two numbers ("02-123-4567-8"), or one with an extension ("031-555-1234 (내선 3)"): their digits together would be
 * another number.
 */
export const isSingleNumber = (number: string): boolean =>
  /^\d{8,12}$/.test(digitsOf(number)) &&
  !/[~,/]|\d\D*[\p{L}(#]\D*\d|^(?!\D*82)\D*\d+(\D+\d+){3}/u.test(number)
export const invalidNumberText = (number: string): string =>
  `"${number}"은(는) 번호 하나가 아닙니다. 받는 번호를 확인해주세요.`

function numberOf({ number }: Receiver): string {
  if (!isSingleNumber(number)) throw new RefusedPayload(invalidNumberText(number))
  return digitsOf(number)
}

/** "corv-SMS-20260105093000-k3f9". The end is random, because the relay ignores repeated numbers. */
function generateRequestNum(kind: MessageKind, now = new Date()): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [now.getMonth() + 1, now.getDate(), now.getHours(), now.getMinutes(), now.getSeconds()]
  const suffix = crypto.getRandomValues(new Uint32Array(1))[0].toString(36).slice(-4).padStart(4, '0')
  return `corv-${kind}-${now.getFullYear()}${day.map(two).join('')}-${suffix}`
}

const TIMEOUT_MS = 60_000
const UPLOAD_TIMEOUT_MS = 180_000

/**
 * Sends a message once. The relay accepts each request number once, so a request without a response is repeated with its
 * number: immediately, and when the user sends the same message again, even after a restart. Returns the receipt number.
 */
async function deliver(
  kind: MessageKind,
  content: unknown,
  send: (requestNum: string) => Promise<Receipt>,
): Promise<string> {
  if (isDemoAccount()) throw new RefusedPayload(DEMO_SENDS_NOTHING)
  const message = fingerprintOf(companyKey(), kind, content)
  const earlier = pendingWrites.getNote<string>(message)
  let isUnsure = earlier !== undefined
  const requestNum = earlier ?? generateRequestNum(kind)
  const attempt = async () => {
    try {
      const { receiptNum, receiptNumList } = await send(requestNum)
      return receiptNum || receiptNumList?.[0] || requestNum
    } catch (error) {
      if (!isNumberTaken(error)) throw error
      return refusalOf(error).receiptNum || requestNum
    }
  }
  if (!isUnsure) pendingWrites.add(message, requestNum)
  try {
    const receipt = await attempt().catch((error) => {
      if (!isOutcomeUnknown(error)) throw error
      isUnsure = true
      return attempt()
    })
    pendingWrites.remove(message)
    return receipt
  } catch (error) {
    // After a lost response, even a rejection doesn't prove that the first attempt failed.
    if (!isUnsure) pendingWrites.remove(message)
    throw error
  }
}

/** The relay already has a request with this number. */
function isNumberTaken(error: unknown): boolean {
  const { message = '' } = refusalOf(error)
  return message.includes('요청번호') && /이미|중복/.test(message)
}

export async function sendText(to: Receiver, text: string): Promise<string> {
  const { company_phone: Sender, company_ceo_name: SenderName } = $globalState
  const content = { Sender, SenderName, Receiver: numberOf(to), ReceiverName: to.name, Content: text }
  return deliver('SMS', content, (RequestNum) =>
    ask(
      'POST /popbill/sms/sendSMS',
      { ...content, RequestNum, ...relayAccount() },
      { silent: true, timeout: TIMEOUT_MS },
    ),
  )
}

/** Part of the message's fingerprint. */
const describeFiles = (files: readonly File[]) => files.map(({ name, size, type }) => [name, size, type])

/** The picture must be a JPEG of at most 300 KB, see `compressForMessage`. */
export async function sendPicture(to: Receiver, text: string, picture: File): Promise<string> {
  const content = {
    snd: $globalState.company_phone,
    sndnm: $globalState.company_ceo_name,
    content: text,
    sndDT: '',
    adsYN: false,
    msgs: [{ rcv: numberOf(to), rcvnm: to.name }],
  }
  return deliver('MMS', [content, describeFiles([picture])], (requestNum) =>
    ask(
      'POST /popbill/mms/sendMMS',
      {
        file: picture,
        form: JSON.stringify({ ...content, requestNum } satisfies PictureForm),
        ...relayAccount(),
      },
      { silent: true, timeout: UPLOAD_TIMEOUT_MS },
    ),
  )
}

export async function sendNotice(to: Receiver, text: string): Promise<string> {
  const { company_bnum, ...owner } = relayAccount()
  const [template] = await ask('GET /popbill/kakao/listATSTemplate', owner, { silent: true })
  if (!template?.templateCode) throw new RefusedPayload('알림톡 템플릿을 불러올 수 없습니다.')
  const content = {
    templateCode: template.templateCode,
    snd: digitsOf($globalState.company_phone),
    content: text,
    altContent: text,
    altSendType: 'A' as const,
    sndDT: '',
    msgs: [{ rcv: numberOf(to), rcvnm: to.name }],
  }
  return deliver('ATS', content, (requestNum) =>
    ask(
      'POST /popbill/kakao/sendATS',
      { ...content, btns: [], requestNum, ...owner, company_bnum },
      { silent: true, timeout: TIMEOUT_MS },
    ),
  )
}

/** A fax of up to 20 files. */
export async function sendFax(to: Receiver, title: string, files: readonly File[]): Promise<string> {
  if (files.length > FAX_FILES_MAX) throw new RefusedPayload(TOO_MANY_FAX_FILES)
  const empty = files.find(({ size }) => !size)
  if (empty) throw new RefusedPayload(`"${empty.name}" 파일이 비어 있습니다.`)
  const content = {
    snd: digitsOf($globalState.company_fax),
    sndnm: $globalState.company,
    rcvs: [{ rcv: numberOf(to), rcvnm: to.name }],
    title: [...title].slice(0, FAX_TITLE_MAX).join(''),
    sndDT: '',
    adsYN: false,
    fcnt: String(files.length),
  }
  const { UserID, company_bnum } = relayAccount()
  return deliver('FAX', [content, describeFiles(files)], (requestNum) =>
    ask(
      'POST /popbill/fax/sendFax',
      {
        UserID,
        form: JSON.stringify({ ...content, requestNum } satisfies FaxForm),
        file: [...files],
        company_bnum: company_bnum || undefined,
      },
      { silent: true, timeout: UPLOAD_TIMEOUT_MS },
    ),
  )
}
