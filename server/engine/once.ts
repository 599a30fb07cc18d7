import { bare, Reply, type Call } from './call'
import { timeText } from './dates'
import type { Tables } from './store'

export const answerTables: Tables = {
  /** What was answered to requests that carry a key of their own. */
  given_answers: { columns: { request_key: 'text', path: 'text' }, indexes: ['companykey, request_key'] },
}

const day = 86_400_000

/**
 * Whoever never got an answer asks again with the same `requestKey`: what was done already is not done twice, and the
 * answer is the first one. A refusal has done nothing, so the same key may try again.
 */
export function answeredOnce(call: Call, path: string, work: () => unknown): unknown {
  const { request_key } = call.input
  delete call.input.request_key
  delete call.sent.requestKey
  if (!request_key) return work()
  const key = { request_key: String(request_key), path }
  const given = call.records.first('given_answers', key)
  if (given) return given.status ? bare(given.answer, given.status) : given.answer
  const answer = work()
  const isReply = answer instanceof Reply
  if (isReply && (answer.options.type || answer.body instanceof Promise)) return answer
  call.records.remove('given_answers', { created_at: { to: timeText(new Date(Date.now() - 7 * day)) } })
  call.records.add('given_answers', {
    ...key,
    answer: isReply ? answer.body : answer,
    status: isReply ? (answer.options.status ?? 200) : 0,
  })
  return answer
}
