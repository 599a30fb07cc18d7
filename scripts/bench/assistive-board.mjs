// The board of claims for assistive devices.
import { measureBoard } from './claim-board.mjs'

export const benchAssistiveBoard = () =>
  measureBoard({
    name: '보장구 청구',
    route: '/claim/assistive',
    bare: {
      ...{ method: 'post', path: 'getRentalList', claims: 'assistanceClaimData' },
      params: { type: 'assistance', page: 1, contentsSize: 100, rentalSearch: '', skipCount: false },
    },
    changes: [
      { name: '다른 단계', there: { press: '입금완료' }, back: { press: '전체' } },
      { name: '다른 수급자', there: { press: '기초' }, back: { press: '일반' } },
      { name: '검색', there: { type: '김' }, back: { type: '' } },
    ],
  })
