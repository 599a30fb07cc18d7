// Claim board for diabetes. It loads the claims of each order separately, so thousands of responses are still arriving while
// staff use the board.
import { firstOrders, measureBoard } from './claim-board.mjs'

export const benchDiabetesBoard = () =>
  measureBoard({
    name: '당뇨 청구',
    route: '/claim/diabetes',
    baseline: firstOrders('diabetes', 'diabetesClaimData'),
    changes: [
      { name: '다른 단계', there: { title: '청구완료' }, back: { title: '전체' } },
      {
        name: '다른 달',
        there: { title: '이전 달', where: '.EventCalendar .CalendarGrid' },
        back: { title: '다음 달', where: '.EventCalendar .CalendarGrid' },
      },
    ],
  })
