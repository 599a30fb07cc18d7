import { restoreLostEdits } from '@/core'

/** First a colleague who was saving at the same moment has finished, then the server has executed late requests. */
const CHECKS_AFTER_MS = [3000, 3 * 60_000]

/** `lost`: visits of the last save that are no longer stored. */
export function restoreLostVisits(
  sheet: string,
  patient: string,
  lost: () => Promise<readonly object[]>,
  storeAgain: () => Promise<unknown>,
): void {
  async function findLost() {
    const { length } = await lost()
    if (!length) return null
    const text = `다른 곳에서 저장한 내용이 덮어써서, ${patient || '환자'}님의 방문 ${length}건이 남아 있지 않습니다.\n다시 저장하시겠습니까?`
    return { title: '방문 기록이 빠졌습니다', text }
  }
  restoreLostEdits(sheet, CHECKS_AFTER_MS, findLost, storeAgain)
}
