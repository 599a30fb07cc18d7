import { $notify, companyKey } from '@/core'

const LEFT = 'claimBatchLeft'

/** Who waits in the run under way. A page that is loaded anew, or a program that has ended, sends nobody else. */
export function keepWaiting(names: readonly string[]): void {
  if (names.length) localStorage.setItem(LEFT, JSON.stringify({ company: companyKey(), names }))
  else localStorage.removeItem(LEFT)
}

/** The first page after that says whom the run did not reach. */
export function tellCutOff(): void {
  const kept = localStorage.getItem(LEFT)
  if (!kept) return
  localStorage.removeItem(LEFT)
  const { company, names } = JSON.parse(kept) as { company: unknown; names: string[] }
  if (company !== companyKey()) return
  const some = names.slice(0, 5).join(', ') + (names.length > 5 ? ' 외' : '')
  const text = `프로그램이 다시 시작되어 ${names.length}명은 청구하지 않았습니다: ${some}`
  $notify('warning', '청구 자동화가 중단되었습니다', text)
}
