// Time for a diabetes claim, compared with the portal's response times.
import { load } from '../load.mjs'

export async function benchClaim() {
  const { measureClaims } = await load('main/automation/testing/measure-claims.ts')
  const { log } = console
  console.log = () => {}
  const times = await measureClaims(3).finally(() => (console.log = log))
  return times.map(({ took, waited, signIns }, index) => ({
    name: `당뇨 청구 ${index + 1}건째${signIns ? ' (로그인 포함)' : ''}, 공단 응답 ${Math.round(waited)}ms`,
    took: Math.round(took),
    // The first claim also starts the browser and signs in, so it has no limit.
    limit: signIns ? null : Math.round(1.5 * waited + 1000),
  }))
}
