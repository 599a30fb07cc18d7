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
const key = (company: string | number) => `acceptedClaims_${company}`
const isSame = (one: AcceptedClaim, other: AcceptedClaim) =>
  one.claimDataId === other.claimDataId && one.claimType === other.claimType && one.step === other.step

/** Accepted claims of this company that the server does not know of yet; they outlive a restart. */
export function unrecordedClaims(company: string | number = companyKey()): AcceptedClaim[] {
  try {
    const kept: unknown = JSON.parse(localStorage.getItem(key(company)) ?? '[]')
    return Array.isArray(kept) ? kept : []
  } catch {
    return []
  }
}
const keep = (claims: AcceptedClaim[], company: string | number = companyKey()) =>
  claims.length
    ? localStorage.setItem(key(company), JSON.stringify(claims))
    : localStorage.removeItem(key(company))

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

/**
 * Tells the server; true when it knows. Otherwise the next look at the claim, or the next start, tells it again; where
 * somebody of another company has signed in meanwhile, the next one of its own company does.
 */
export async function recordAccepted(claim: AcceptedClaim, company = companyKey()): Promise<boolean> {
  keep([...unrecordedClaims(company).filter((other) => !isSame(other, claim)), claim], company)
  if (company !== companyKey()) return false
  if (await store(claim)) return true
  await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  return company === companyKey() && store(claim)
}

/** Tells the server what it could not hear before. */
export async function recordWaiting(): Promise<void> {
  for (const claim of unrecordedClaims()) await store(claim)
}
