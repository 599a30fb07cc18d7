/*
 * Opens the relay's web pages, each described by a table row with its request, window name, width
 * and error texts. `openSentList` stops without the export right or the relay ID, then requests
 * the URL anew on each call and hands it to `openWindow`. A reply without a URL and a thrown error
 * both end in a dialog with the row's own title and fallback text.
 */
import { $dialog, $globalState, ask, mayExport } from '@/core'
import { openWindow } from '@/core/page/open-window'
import { relayAccount, showBoxFailure } from '../issuing'

const silent = { silent: true }

/** Pages of the relay: its document box and the lists of sent messages. */
const LISTS = {
  box: {
    label: '문서함',
    read: () => ask('GET /popbill/getAccessURL', relayAccount(), silent),
    name: 'PopbillPortal',
    width: 1350,
    purpose: '팝빌 문서함을 열려면',
    title: '문서함 열기 실패',
    fault: '팝빌 문서함을 여는 중 오류가 발생했습니다.',
  },
  sms: {
    label: '문자 발송내역',
    read: () => ask('GET /popbill/sms/getSentSMSListURL', relayAccount(), silent),
    name: 'SmsSentList',
    width: 1200,
    purpose: '문자 전송내역을 조회하려면',
    title: '조회 실패',
    fault: '문자 전송내역을 조회하는 중 오류가 발생했습니다.',
  },
  kakao: {
    label: '알림톡 발송내역',
    read: () => ask('GET /popbill/kakao/getSentKakaoListURL', relayAccount(), silent),
    name: 'KakaoSentList',
    width: 1350,
    purpose: '알림톡 전송내역을 조회하려면',
    title: '조회 실패',
    fault: '알림톡 전송내역을 조회하는 중 오류가 발생했습니다.',
  },
  fax: {
    label: '팩스 발송내역',
    read: () => ask('GET /popbill/fax/getSentListURL', relayAccount(), silent),
    name: 'FaxSentList',
    width: 1200,
    purpose: '팩스 전송내역을 조회하려면',
    title: '조회 실패',
    fault: '팩스 전송내역을 조회하는 중 오류가 발생했습니다.',
  },
}
/**
 * Derived from the table, so a new row extends this type and the exported list together.
 */
type SentList = keyof typeof LISTS
/**
 * `Object.entries` widens the keys to plain strings, hence the cast; the order is that of the
 * table.
 */
export const SENT_LISTS = Object.entries(LISTS).map(([key, { label }]) => ({ key: key as SentList, label }))

export async function openSentList(which: SentList): Promise<void> {
  // The relay's pages name all receivers and can't be blurred.
  if (!mayExport()) return
  const { read, name, width, purpose, title, fault } = LISTS[which]
  if (!$globalState.popbill_id) {
    const text = `${purpose} 팝빌 ID가 필요합니다.\n관리자에게 문의하세요.`
    return $dialog.alert('warning', '팝빌 정보 누락', text)
  }
  try {
    const { url, message } = await read()
    // A request can succeed and still bring no URL; the reply's own `message` then goes before
    // `fault`.
    if (!url) return await $dialog.alert('error', title, message || fault)
    await openWindow(url, name, width)
  } catch (error) {
    console.error(`${title}:`, (error as Error).message)
    await showBoxFailure(error, title, fault)
  }
}
