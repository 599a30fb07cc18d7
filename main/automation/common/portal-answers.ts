import type { Page } from 'playwright-core'
import type { FlowLog } from './flow-log'
import { ALERT_BUTTONS, findPopup } from './popups'

/*
 * What the portal's messages mean. Their exact texts differ from screen to screen; one that is read wrongly is mended
 * in these lists.
 */
const REFUSED = [
  ...['오류', '실패', '불가', '초과', '중복', '이미', '만료', '거부', '제한', '누락', '필수', '점검'],
  ...['않습니다', '않았습니다', '못했습니다', '못하였습니다', '없습니다', '다시 로그인'],
  ...['입력', '선택'].flatMap((act) =>
    ['하세요', '하십시오', '해 ', '해주', '하여 ', '하시기'].map((end) => act + end),
  ),
]
const CONFIRMED = /(저장|전송|송신|제출|접수|등록|신청|청구|처리)\S* ?(되었|됐|하였|했|완료)/
/** Questions whose "예" would do something else than save or send this claim once. */
const OTHER_QUESTION = ['이미', '중복', '삭제', '초기화', '취소하시겠']

export type PortalAnswer = 'confirmed' | 'refused' | 'unclear'

export function judgeAnswer(text: string): PortalAnswer {
  if (REFUSED.some((word) => text.includes(word))) return 'refused'
  return CONFIRMED.test(text) ? 'confirmed' : 'unclear'
}

export const isSessionEnd = (text: string) => /세션|로그인/.test(text) && judgeAnswer(text) !== 'confirmed'

/** A reason that the user reads as it stands. */
export class TellUser extends Error {}

/** The portal said no. */
export class PortalRefusal extends TellUser {
  constructor(readonly text: string) {
    super(`공단 알림: ${text}`)
  }
}

/** As long as the portal works on it, a save or a send is waited for. */
const ANSWER_LIMIT = 120_000
/** A portal that has nothing to do and says nothing will not answer any more. */
const SILENCE = 1500
const MOST_MESSAGES = 5

/**
 * Follows the portal's questions and messages after a save or a send: confirmed only by its own word. An unknown message
 * or silence is no confirmation; `text` is the last thing that it said. Throws when it refuses.
 */
export async function followAnswers(page: Page, log: FlowLog): Promise<{ confirmed: boolean; text: string }> {
  let text = ''
  for (let count = 0; count < MOST_MESSAGES; count++) {
    const popup = await findPopup(page, ['#btn_Yes', ...ALERT_BUTTONS], {
      appear: ANSWER_LIMIT,
      quiet: SILENCE,
      settle: 300,
      perFrame: 3000,
    })
    if (!popup) break
    text = popup.text || '(내용 없음)'
    log('info', `공단 알림: ${text}`)
    const isQuestion = popup.selector === '#btn_Yes'
    if (isQuestion && OTHER_QUESTION.some((word) => text.includes(word))) throw new PortalRefusal(text)
    const answer = isQuestion ? 'unclear' : judgeAnswer(text)
    await popup.click()
    if (answer === 'refused') throw new PortalRefusal(text)
    if (answer === 'confirmed') return { confirmed: true, text }
  }
  return { confirmed: false, text }
}
