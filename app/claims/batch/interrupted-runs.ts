import { $notify, companyKey } from '@/core'

const RUNS = {
  claims: { title: '청구 자동화가 중단되었습니다', what: '명은 청구하지' },
  reclaims: { title: '전체 재청구가 중단되었습니다', what: '건은 재청구하지' },
}
type Run = keyof typeof RUNS

/** Stored by company, for users who work for several. */
const key = (run: Run) => `runLeft_${run}_${companyKey()}`

/**
 * Stores how many claims of the current run are not sent yet. A run ends with its page: after a logout, a change of company
 * or the end of the program. The number contains no personal data, so it may outlast the session.
 */
export function storeUnsentCount(count: number, run: Run = 'claims'): void {
  if (count) localStorage.setItem(key(run), String(count))
  else localStorage.removeItem(key(run))
}

/** Reports the unsent claims of interrupted runs, once. */
export function reportInterruptedRuns(): void {
  for (const run of Object.keys(RUNS) as Run[]) {
    const count = Number(localStorage.getItem(key(run)))
    if (!count) continue
    storeUnsentCount(0, run)
    const { title, what } = RUNS[run]
    $notify('warning', title, `끝나기 전에 프로그램이나 사용자가 바뀌어 ${count}${what} 않았습니다.`)
  }
}
