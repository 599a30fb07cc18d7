import { $dialog, showFailure, storedToken } from '@/core'

/** By then whoever had read the sheet before it was stored has stored it, too. */
const LATER = 3000
/** The last save of each sheet from here. */
const newest = new Map<string, object>()

/**
 * A sheet is stored with all its visits: of two who write one down in the same moment the later one writes over the other's. So
 * one looks a moment after each save which visits are `lost`, and asks the user whether they shall be stored again.
 */
export function lookForVisits(
  sheet: string,
  patient: string,
  lost: () => Promise<readonly object[]>,
  storeAgain: () => Promise<unknown>,
): void {
  const save = {}
  newest.set(sheet, save)
  const isOver = () => newest.get(sheet) !== save || !storedToken()
  async function look() {
    if (isOver()) return
    const { length } = await lost()
    if (!length || isOver()) return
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
    () => look().catch((error: Error) => console.error('방문 기록 확인 실패:', error.message)),
    LATER,
  )
}
