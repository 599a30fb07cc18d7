import { $dialog, showFailure, storedToken } from '@/core'

/** By then a colleague who was saving at the same moment has finished. */
const CHECK_DELAY_MS = 3000
const latestSaves = new Map<string, object>()

/**
 * A sheet is stored with all its visits, so of two simultaneous saves the later one overwrites the visits of the other. Shortly
 * after a save, this checks which visits are `lost` and offers to store them again.
 */
export function restoreLostVisits(
  sheet: string,
  patient: string,
  lost: () => Promise<readonly object[]>,
  storeAgain: () => Promise<unknown>,
): void {
  const save = {}
  latestSaves.set(sheet, save)
  const isObsolete = () => latestSaves.get(sheet) !== save || !storedToken()
  async function check() {
    if (isObsolete()) return
    const { length } = await lost()
    if (!length || isObsolete()) return
    const answer = await $dialog.confirm({
      kind: 'warning',
      title: '방문 기록이 빠졌습니다',
      text: `같은 순간에 다른 곳에서도 저장해, ${patient || '환자'}님의 방문 ${length}건이 남아 있지 않습니다.\n다시 저장하시겠습니까?`,
      ok: '다시 저장',
      focus: 'none',
    })
    if (answer !== 'ok') return
    await storeAgain().catch((error) => showFailure(error, '방문 기록을 다시 저장하지 못했습니다.'))
  }
  setTimeout(
    () => check().catch((error: Error) => console.error('방문 기록 확인 실패:', error.message)),
    CHECK_DELAY_MS,
  )
}
