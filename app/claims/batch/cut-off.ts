import { $notify, companyKey } from '@/core'

const RUNS = {
  claims: { title: '청구 자동화가 중단되었습니다', what: '명은 청구하지' },
  reclaims: { title: '전체 재청구가 중단되었습니다', what: '건은 재청구하지' },
}
type Run = keyof typeof RUNS

/** Each company has its own: whoever works in two hears of a run when back in the one that it was for. */
const key = (run: Run) => `runLeft_${run}_${companyKey()}`

/**
 * How many wait in the run under way. It ends with its page: when the user signs out, changes the company or closes the
 * program. The number says nothing of the patients, so it may outlast the session.
 */
export function keepWaiting(count: number, run: Run = 'claims'): void {
  if (count) localStorage.setItem(key(run), String(count))
  else localStorage.removeItem(key(run))
}

/** The first page of the same company after that says how many the run did not reach. */
export function tellCutOff(): void {
  for (const run of Object.keys(RUNS) as Run[]) {
    const count = Number(localStorage.getItem(key(run)))
    if (!count) continue
    keepWaiting(0, run)
    const { title, what } = RUNS[run]
    $notify('warning', title, `끝나기 전에 프로그램이나 사용자가 바뀌어 ${count}${what} 않았습니다.`)
  }
}
