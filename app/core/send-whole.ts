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
  /** Answers false when nothing was stored. */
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
  return mergeEdits(before, { ...names, ...now }, after).merged
}

/** A server may write a number, a day or a blank in its own way: that is nobody else's. */
const plain = (value: unknown) => (typeof value === 'string' ? value.replace(/[^\p{L}\p{N}]/gu, '') : '')
/** Somebody else has given another value to what was changed here. */
function isContested<Fields extends object>(before: Fields, after: Fields, now: Fields): boolean {
  return (Object.keys(after) as (keyof Fields)[]).some((name) => {
    const [old, mine, theirs] = [before, after, now].map((record) => plain(record[name]))
    return mine !== old && theirs !== old && !mine.includes(theirs) && !theirs.includes(mine)
  })
}

/** Of several who write over each other all but the last one look again: each look puts one of them right. */
const LOOKS = 3
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const tell = (text: string) =>
  $notify('warning', '같은 순간에 다른 곳에서도 저장했습니다', text, { stays: true })
/** What is still to be looked after, by the page or form that has stored it. */
const sentLately = new Map<object, { before: object; after: object }>()

/**
 * Stores a record that the server takes only as a whole. Whoever has read it before and writes it after puts old values over
 * the new ones, and neither hears of it. So a moment later, while the user goes on, one looks again: where a change has its
 * old value back, it is made once more in what others have stored since. The last one to write has lost nothing and leaves
 * it, so that nobody fights; where both have changed the same, the last word counts, and the other one is told.
 */
export async function sendWhole<Fields extends object, Reply>(
  page: object,
  whole: Whole<Fields, Reply>,
): Promise<Reply> {
  const { before, read, send, redo: redone = redo, restored } = whole
  // Stored once more before anybody has looked.
  const earlier = sentLately.get(page) as typeof whole | undefined
  const after = earlier
    ? redone(before, whole.after, redone(earlier.before, earlier.after, before))
    : whole.after
  const begun = Date.now()
  const reply = await send(after)
  if (reply === false) return reply
  const mine = { before, after }
  sentLately.set(page, mine)
  // A colleague's reading and writing takes about as long as ours.
  const wait = 1000 + 4 * (Date.now() - begun)
  const user = session.number
  const isOver = () => sentLately.get(page) !== mine || session.number !== user || !storedToken()

  let isMissing = false
  let seen: string | undefined
  async function look() {
    for (let looks = 0; looks < LOOKS; looks++) {
      await pause(wait)
      if (isOver()) return
      const now = await read()
      if (isOver()) return
      if (!looks && isContested(before, after, now))
        tell('같은 항목을 다르게 수정했습니다. 저장된 내용을 확인해주세요.')
      const all = redone(before, after, now)
      const found = contentOf(now)
      isMissing = contentOf(all) !== found
      // What comes back unchanged is nothing that the server keeps.
      if (!isMissing || found === seen) return
      seen = found
      await send(all)
      isMissing = false
      restored?.()
    }
  }
  void look()
    .catch((error) => {
      console.error('저장 내용 확인 실패:', error.message)
      if (isMissing) tell('수정한 내용 일부가 저장되지 않았습니다. 다시 확인해주세요.')
    })
    .finally(() => sentLately.get(page) === mine && sentLately.delete(page))
  return reply
}
