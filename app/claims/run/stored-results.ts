import { ask, companyKey } from '@/core'
import type { ClaimKind } from '../kinds'
import type { ClaimRunStep } from './claim-task'

/** What the insurer has accepted: the server has to know it, or the claim would be sent again. */
export interface AcceptedClaim {
  orderId: number
  claimDataId: number
  claimType: ClaimKind
  step: ClaimRunStep
}

const PAUSE_MS = 1500
const key = () => `acceptedClaims_${companyKey()}`
const isSame = (one: AcceptedClaim, other: AcceptedClaim) =>
  one.claimDataId === other.claimDataId && one.claimType === other.claimType && one.step === other.step

/** Accepted claims of this company that the server does not know of yet; they outlive a restart. */
export function unrecordedClaims(): AcceptedClaim[] {
  try {
    const kept: unknown = JSON.parse(localStorage.getItem(key()) ?? '[]')
    return Array.isArray(kept) ? kept : []
  } catch {
    return []
  }
}
const keep = (claims: AcceptedClaim[]) =>
  claims.length ? localStorage.setItem(key(), JSON.stringify(claims)) : localStorage.removeItem(key())

async function store(claim: AcceptedClaim): Promise<boolean> {
  try {
    await ask('POST /claimCrawlResult', claim, { silent: true, silentUnauthorized: true })
  } catch (error) {
    console.error('크롤링 결과 확정 실패:', (error as Error).message)
    return false
  }
  keep(unrecordedClaims().filter((other) => !isSame(other, claim)))
  return true
}

/** Tells the server; true when it knows. Otherwise the next look at the claim, or the next start, tells it again. */
export async function recordAccepted(claim: AcceptedClaim): Promise<boolean> {
  keep([...unrecordedClaims().filter((other) => !isSame(other, claim)), claim])
  if (await store(claim)) return true
  await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  return store(claim)
}

/** Tells the server what it could not hear before. */
export async function recordWaiting(): Promise<void> {
  for (const claim of unrecordedClaims()) await store(claim)
}
