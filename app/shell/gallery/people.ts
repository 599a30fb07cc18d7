/** Invented records with realistic texts and amounts. */
export interface Order {
  id: number
  date: string
  kind: '산소' | '당뇨' | '보장구' | '대여' | '판매'
  name: string
  phone: string
  item: string
  price: number
  unpaid: number
  stage: string
  memo: string
}

const names =
  '김영자 이춘식 박말순 최병호 정순덕 강대원 조옥희 윤상철 장미란 임동혁 한복남 오세훈 서정임 신광수 권혜숙 황보선영'.split(
    ' ',
  )
const items = [
  '산소발생기 뉴라이프 5L',
  '연속혈당측정용 전극 FreeStyle 2',
  '전동침대 3모터 (매트리스 포함) 24개월 장기 대여',
  '휴대용 산소발생기 이노젠 G5',
  '혈당측정검사지 바로잰 50매',
  '수동휠체어 MIKI-W AH',
]
/**
 * Runs parallel to the items: both are read with the same index, so a change of order in one list
 * must be made in the other.
 */
const kinds = ['산소', '당뇨', '대여', '산소', '당뇨', '보장구'] as const
const stages = ['청구정보저장', '환자등록', '위임내역등록', '청구등록', '청구완료']
const memos = ['', '', '오전 배송 요청, 부재 시 경비실', '', '보호자 통화 후 방문 (아들 010-2345-6789)', '']

/**
 * Uses no random values, so the records are the same on every load. Index 2, for example, gives
 * number 240510, the date 2025-04-26 and an unpaid 48,000. Days run from 28 down to 2, which exist
 * in February too.
 */
export const orders: Order[] = Array.from({ length: 48 }, (_, index) => ({
  id: 240512 - index,
  date: `2025-0${6 - (index % 5)}-${String(28 - (index % 27)).padStart(2, '0')}`,
  kind: kinds[index % 6],
  name: names[(index * 7) % names.length],
  phone: `010-${4200 + index * 37}-${1000 + ((index * 613) % 9000)}`,
  item: items[index % 6],
  price: [120_000, 89_100, 1_480_000, 200_000, 27_500, 480_000][index % 6],
  unpaid: index % 4 === 2 ? 48_000 : 0,
  stage: stages[(index * 3) % 5],
  memo: memos[index % 6],
}))
