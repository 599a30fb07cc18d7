/**
 * What the portal's messages mean after a save or a send. Its exact texts differ from screen to screen; a new one that is
 * read wrongly is mended here.
 */
const REFUSED = [
  '오류',
  '실패',
  '불가',
  '않습니다',
  '않았습니다',
  '못했습니다',
  '못하였습니다',
  '없습니다',
  '없는',
  '입력하세요',
  '입력하십시오',
  '입력해',
  '입력하여',
  '입력하시기',
  '선택하세요',
  '선택하십시오',
  '선택해',
  '선택하여',
  '선택하시기',
  '초과',
  '중복',
  '이미',
  '만료',
  '거부',
  '제한',
  '누락',
  '필수',
  '점검',
  '다시 로그인',
  '삭제하시겠',
  '취소하시겠',
]
const CONFIRMED =
  /(저장|전송|제출|송신|접수|등록|신청|청구|처리|완료)\S*\s?(되었습니다|됐습니다|하였습니다|했습니다|완료|완료되었습니다)|완료/

export type PortalAnswer = 'confirmed' | 'refused' | 'unclear'

export function judgeAnswer(text: string): PortalAnswer {
  if (REFUSED.some((word) => text.includes(word))) return 'refused'
  return CONFIRMED.test(text) ? 'confirmed' : 'unclear'
}

export const isSessionEnd = (text: string) => /세션|로그인/.test(text) && judgeAnswer(text) !== 'confirmed'
