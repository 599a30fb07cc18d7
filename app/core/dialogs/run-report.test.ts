/*
 * Runs batches of named items through `runEach` and `reportRun` and checks the one dialog that
 * results. Each name in `answers` has a fixed reply or failure, so a case is just a list of names.
 * `run` sends them, settles the dialog and reduces its HTML to lines of text, which the table
 * compares with the expected kind, title and lines.
 */
import { expect, test } from 'vitest'
import { dialogRequests, HttpError, settleDialog, type HttpResponse } from '@/core'
import { OUTCOME_UNKNOWN } from '../http/error'
import { reportRun, runEach } from './run-report'

const config = { url: '/api/mergeOrders' }
const refused = (status: number, data: object) =>
  Promise.reject(new HttpError('refused', config, { response: { data, status, config } as HttpResponse }))

const answers: Record<string, () => Promise<{ message?: string }>> = {
  김하늘: async () => ({ message: '정리했습니다' }),
  이바다: () => refused(200, { message: '이미 <병합>됨' }),
  박가람: () => refused(200, {}),
  // `reportRun` recognises an unknown outcome by this text within the failure line, not by the
  // status.
  한별: () => refused(502, { message: OUTCOME_UNKNOWN }),
  최누리: () => refused(409, { message: '취소된 주문서입니다.' }),
  정다솜: () =>
    Promise.reject(new HttpError('timeout of 30000ms exceeded', config, { code: 'ECONNABORTED' })),
}

async function run(...names: string[]) {
  const outcome = await runEach(names, {
    name: (name) => name,
    send: (name) => answers[name](),
    note: ({ message }) => message,
    fault: '병합 실패',
  })
  const summary = `${outcome.total}개 중 ${outcome.done}개`
  const failed = { title: '병합 실패', summary: '오류' }
  const told = reportRun(outcome, { title: '병합 완료', summary, unit: '개', failed })
  const { id, kind, title, options } = dialogRequests[0] as any
  // Settled before the await, because the report's promise waits for the dialog to be answered.
  settleDialog(id, undefined)
  await told
  // Tags become line breaks and blank lines are dropped. Escaped characters such as `&lt;`
  // survive, which shows that a server's message cannot add markup.
  return [
    kind,
    title,
    options.html
      .replace(/<[^>]*>/g, '\n')
      .split(/\n+/)
      .filter(Boolean),
  ]
}

// In the second case one of three items succeeds, so the summary gains "(2개 실패)", and the remark
// comes before the failures although its item was sent second. With no success the counts are left
// out; one unknown outcome is then enough for a warning instead of an error.
test.each<[string, string[], unknown[]]>([
  ['all went well', ['김하늘'], ['success', '병합 완료', ['1개 중 1개', '• 김하늘: 정리했습니다']]],
  [
    'some failed, each with its reason',
    ['이바다', '김하늘', '정다솜'],
    [
      'warning',
      '병합 완료',
      [
        '3개 중 1개 (2개 실패)',
        '• 김하늘: 정리했습니다',
        '• 이바다: 이미 &lt;병합&gt;됨',
        '• 정다솜: 서버 응답 시간이 초과되었습니다. 잠시 후 다시 시도해주세요.',
      ],
    ],
  ],
  [
    'nobody knows what was done',
    ['한별', '최누리'],
    [
      'warning',
      '처리 결과를 확인해주세요',
      [
        '처리되었는지 알 수 없는 항목이 있습니다.',
        `• 한별: ${OUTCOME_UNKNOWN}`,
        '• 최누리: 취소된 주문서입니다.',
      ],
    ],
  ],
  [
    'nothing was done',
    ['박가람', '최누리'],
    ['error', '병합 실패', ['오류', '• 박가람: 병합 실패', '• 최누리: 취소된 주문서입니다.']],
  ],
])('%s', async (_, names, told) => expect(await run(...names)).toEqual(told))
