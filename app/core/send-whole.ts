import { contentOf } from './content'
import { mergeEdits } from './merge-edits'
import { $notify } from './notify'
import { session } from './session/session'
import { storedToken } from './session/token'

interface Whole<Fields, Reply> {
  /** The record as it was read just before, and as it shall be. */
  before: Fields
  after: Fields
  read: () => Promise<Fields>
  send: (fields: Fields) => Promise<Reply>
  /** For a record that has more than fields. */
  redo?: (before: Fields, after: Fields, now: Fields) => Fields
  /** Something had been written over and is there again. */
  restored?: () => void
}

/** What was changed from `before` to `after`, done to the record as it is now. Where others have changed the same, theirs stays. */
export function redo<Fields extends object>(before: Fields, after: Fields, now: Fields): Fields {
  // What is no longer there was taken away.
  const names = Object.fromEntries(Object.keys(before).map((name) => [name, undefined]))
  const { merged, clashes } = mergeEdits(before, { ...names, ...after }, now)
  for (const name of clashes) merged[name] = now[name]
  return merged
}

/** Of several who write over each other all but the last one look again: each look puts one of them right. */
const LOOKS = 3
const OVERWRITTEN = [
  '수정한 내용 일부가 저장되지 않았습니다',
  '같은 순간에 다른 곳에서도 저장했습니다. 내용을 다시 확인해주세요.',
] as const
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const sentLately = new Map<unknown, Whole<any, unknown>>()

/**
 * Stores a record that the server takes only as a whole. Whoever has read it before and writes it after puts old values over
 * the new ones, and neither hears of it. So a moment later, while the user goes on, one looks again: where a change has its
 * old value back, it is made once more in what others have stored since. The last one to write has lost nothing and leaves
 * it, so that nobody fights. `of` is the page or form, which may store it again
 * before that.
 */
export async function sendWhole<Fields extends object, Reply>(
  of: unknown,
  whole: Whole<Fields, Reply>,
): Promise<Reply> {
  const { before, read, send, redo: redone = redo, restored } = whole
  const earlier = sentLately.get(of)
  const after = earlier
    ? redone(before, whole.after, redone(earlier.before, earlier.after, before))
    : whole.after
  const mine = { ...whole, after }
  const begun = Date.now()
  const reply = await send(after)
  sentLately.set(of, mine)
  // A colleague's reading and writing takes about as long as ours.
  const wait = 1000 + 4 * (Date.now() - begun)
  const user = session.number
  const isOver = () => sentLately.get(of) !== mine || session.number !== user || !storedToken()

  let isMissing = false
  async function look() {
    for (let looks = 0; looks < LOOKS; looks++) {
      await pause(wait)
      if (isOver()) return
      const now = await read()
      const all = redone(before, after, now)
      isMissing = contentOf(all) !== contentOf(now)
      if (isOver() || !isMissing) return
      await send(all)
      restored?.()
    }
  }
  void look()
    .catch((error) => {
      console.error('저장 내용 확인 실패:', error.message)
      if (isMissing) $notify('warning', ...OVERWRITTEN)
    })
    .finally(() => sentLately.get(of) === mine && sentLately.delete(of))
  return reply
}
