/*
 * Writes staff memos on an order, some at once and others later in the simulated year. The kind of
 * order selects the possible later memos, and chance decides which of them are scheduled. Each
 * goes through the ordinary comment request.
 */
import type { Row } from '../engine'
import { orderKind } from '../effects'
import { ask, workingTime, type Company } from './company'
import { dayAfter } from './days'

/** Memos on new orders. */
const first = [
  '보호자 통화 완료, 방문일 확정',
  '처방전 원본은 다음 방문 때 받기로 함',
  '사용법 설명 필요 (처음 쓰시는 분)',
  '기존 제품 회수 후 설치',
  '세금계산서는 월말에 한꺼번에 발행',
  '요양보호사 통해 주문, 결제는 자녀가 함',
  '지난번과 같은 제품으로 요청하심',
]

/** Later memos by kind of order: days after the order, and the text. */
const later: Record<string, [days: number, text: string][]> = {
  oxygen: [
    [1, '설치 완료. 사용법과 화기 주의사항 안내했고 캐뉼라 2개 추가로 드림'],
    [9, '위임장 서명 받음. 신분증 사본은 문자로 전달받기로 함'],
    [32, '필터 청소 안내 전화함. 소음 없이 잘 쓰고 계심'],
    [61, '외출용 휴대용 기기 문의하심. 담당 의사와 상의해 보시라고 안내'],
  ],
  diabetes: [
    [1, '처방전 확인 완료, 인슐린 하루 투여 횟수 병원에 재확인'],
    [3, '택배 수령 확인. 다음 구입 가능일 문자로 안내'],
    [75, '재구매 안내 전화, 다음 주 병원 진료 후 처방전 보내주시기로 함'],
  ],
  assistance: [
    [2, '보조기기 급여 사전 승인 확인. 검수확인서 병원에 요청함'],
    [12, '검수확인서 도착. 청구 서류 준비 끝'],
  ],
  rental: [
    [1, '침대 설치 완료, 난간 높이 조절해 드림'],
    [28, '다음 달 연장 의사 확인함. 같은 계좌로 결제'],
  ],
  normal: [[2, '배송 완료 확인 전화함']],
}

/** Adds memos to an order and schedules later ones. */
export function addMemos(company: Company, order: Row): void {
  const { scope, random, timeline, staff } = company
  const write = (text: string, manager = random.pick(staff)) => {
    // A scheduled memo runs days after the order, which may have been deleted by then, so this is
    // checked at the time of writing.
    if (scope.records.get('orders', order.num)?.deleted_at) return
    const { num } = ask(company, 'POST /comment/:orderId', { orderId: order.num, manager, text }).data
    // Only a text that starts with these words gets a photo; the one about the bed has another
    // word before them.
    if (!text.startsWith('설치 완료')) return
    const sketch = { paper: 'installation', isPicture: true }
    scope.files.store({ name: '설치 사진.png', sketch }, { kind: 'memo', owner: num })
  }
  if (random.isTrue(0.35)) write(random.pick(first), order.manager)
  // Each kind of order needs an entry in the table, as the loop would throw without one.
  for (const [days, text] of later[orderKind(order)]) {
    if (random.isTrue(0.3))
      timeline.schedule(`${dayAfter(order.orderdate, days)} ${workingTime(random)}`, () => write(text))
  }
}
