// How long the automation takes for a diabetes claim, against what the portal itself makes it wait.
import { load } from '../load.mjs'

/** Answers one row for each claim: what was measured, the milliseconds it took, and the most it may take. */
export async function benchClaim() {
  const { measureClaims } = await load('main/automation/testing/measure-claims.ts')
  const { log } = console
  console.log = () => {}
  const times = await measureClaims(3).finally(() => (console.log = log))
  return times.map(({ took, waited, signIns }, index) => ({
    name: `당뇨 청구 ${index + 1}건째${signIns ? ' (로그인 포함)' : ''}, 공단 응답 ${Math.round(waited)}ms`,
    took: Math.round(took),
    // The first claim also starts the browser and signs in, which has no limit.
    limit: signIns ? null : Math.round(1.5 * waited + 1000),
  }))
}
