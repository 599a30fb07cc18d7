import { $dialog } from '../dialogs/dialog'
import { showFailure } from '../dialogs/failure'
import { session } from '../session/session'

const latestSaves = new Map<string, object>()
/** The user is about to change the record in another way, which may undo the last save on purpose. */
export const endEditCheck = (record: string): void => void latestSaves.delete(record)

type Question = Pick<Parameters<typeof $dialog.confirm>[0], 'title' | 'text' | 'html' | 'width'>

/**
 * A record is stored as a whole, so of two simultaneous saves the later one undoes the edits of the other. After a save, this checks
 * at each of the `delays` in milliseconds whether edits are lost. `findLost` returns the question that offers to store them again, or
 * null.
 */
export function restoreLostEdits(
  record: string,
  delays: readonly number[],
  findLost: () => Promise<Question | null>,
  storeAgain: () => Promise<unknown>,
): void {
  const save = {}
  latestSaves.set(record, save)
  const { number } = session
  const isObsolete = () => latestSaves.get(record) !== save || session.number !== number
  async function check() {
    if (isObsolete()) return
    const question = await findLost()
    if (!question || isObsolete()) return
    // The user decides once.
    endEditCheck(record)
    const answer = await $dialog.confirm({ kind: 'warning', ok: '다시 저장', focus: 'none', ...question })
    if (answer !== 'ok') return
    await storeAgain().catch((error) => showFailure(error, '다시 저장하지 못했습니다.'))
  }
  for (const delay of delays)
    setTimeout(
      () => check().catch((error: Error) => console.error('저장된 내용 확인 실패:', error.message)),
      delay,
    )
}
