import { $notify, companyKey } from '@/core'

const RUNS = {
  claims: { kept: 'claimBatchLeft', title: '청구 자동화가 중단되었습니다', what: '명은 청구하지' },
  reclaims: { kept: 'reclaimsLeft', title: '전체 재청구가 중단되었습니다', what: '건은 재청구하지' },
}
type Run = keyof typeof RUNS

/** Who waits in the run under way. A page that is loaded anew, or a program that has ended, sends nobody else. */
export function keepWaiting(names: readonly string[], run: Run = 'claims'): void {
  const { kept } = RUNS[run]
  if (names.length) localStorage.setItem(kept, JSON.stringify({ company: companyKey(), names }))
  else localStorage.removeItem(kept)
}

/** The first page of the same company after that says whom the run did not reach. */
export function tellCutOff(): void {
  for (const { kept, title, what } of Object.values(RUNS)) {
    const left = localStorage.getItem(kept)
    if (!left) continue
    const { company, names } = JSON.parse(left) as { company: unknown; names: string[] }
    if (company !== companyKey()) continue
    localStorage.removeItem(kept)
    const people = [...new Set(names)]
    const some = people.slice(0, 5).join(', ') + (people.length > 5 ? ' 외' : '')
    const text = `프로그램이 다시 시작되어 ${names.length}${what} 않았습니다: ${some}`
    $notify('warning', title, text)
  }
}
