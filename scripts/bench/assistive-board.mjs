// Claim board for assistive devices.
import { firstOrders, measureBoard } from './claim-board.mjs'

/**
 * Each change is a pair: `there` alters the list and `back` returns to the starting choice, so it
 * can be repeated from the same state.
 */
export const benchAssistiveBoard = () =>
  measureBoard({
    name: '보장구 청구',
    route: '/claim/assistive',
    baseline: firstOrders('assistance', 'assistanceClaimData'),
    needsClaims: true,
    changes: [
      { name: '다른 단계', there: { press: '입금완료' }, back: { press: '전체' } },
      { name: '다른 수급자', there: { press: '기초' }, back: { press: '일반' } },
      { name: '검색', there: { type: '김' }, back: { type: '' } },
    ],
  })
