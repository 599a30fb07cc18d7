/*
 * Asks the user whether to save over things that were stored with other content while the order
 * was open. The caller passes the names that clash, each is listed under its label, and the result
 * tells whether the content on screen wins.
 */
import { $dialog, dialogInfoBox, dialogParagraph, escapeHtml } from '@/core'
import type { OrderFields } from './order-fields'

/**
 * The type demands a label for each order field, so a new field doesn't compile until it has one.
 * `lines` covers all lines together.
 */
const LABELS: Record<keyof OrderFields | 'lines', string> = {
  name: '고객성함',
  name_tag: '동명이인 구분',
  number: '인정번호 / 주민번호',
  resident: '주민번호',
  email: '이메일',
  guardname: '보호자성함',
  guardtarget: '고객관계',
  phone1: '연락처1',
  phone2: '연락처2',
  centername: '거래처',
  manager: '담당자',
  oxygen_type: '산소 구분',
  install_confirm_time: '설치 확정시간',
  addressnum: '우편번호1',
  address: '주소1',
  addressdetail: '상세주소1',
  addressnum2: '우편번호2',
  address2: '주소2',
  address2detail: '상세주소2',
  orderdate: '주문일자',
  rental_start: '대여 시작일',
  rental_end: '대여 종료일',
  oxygen_first_start: '산소치료 최초시작일',
  oxygen_start: '산소치료 처방시작일',
  oxygen_end: '산소치료 처방종료일',
  diabetes_start: '당뇨 처방시작일',
  diabetes_end: '당뇨 처방종료일',
  delivery_date: '배송요청일',
  delivery_method: '배송방법',
  delivery_status: '배송상태',
  delivery_time: '배송요청 시간',
  lines: '품목',
}

/** Somebody else has changed the same things meanwhile: whose stay? */
export async function askAboutClashes(clashes: (keyof typeof LABELS)[]): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '다른 곳에서 먼저 수정된 항목이 있습니다',
    html:
      dialogParagraph('이 주문서를 여는 동안 아래 항목이 다른 내용으로 저장되었습니다.') +
      dialogInfoBox(clashes.map((name) => `• ${escapeHtml(LABELS[name])}`)) +
      dialogParagraph('지금 화면의 내용으로 저장하시겠습니까?'),
    ok: '이 내용으로 저장',
    cancel: '취소',
    focus: 'cancel',
  })
  // Any answer but "ok" means not to overwrite.
  return answer === 'ok'
}
