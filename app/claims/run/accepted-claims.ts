import { ask, companyKey, emitPageEvent, pause, type HttpError } from '@/core'
import type { ClaimKind } from '../kinds'
import { claimLog } from './claim-log'
import type { ClaimRunStep } from './claim-task'
import { storedList } from './stored-list'

/** An accepted claim. Our server must record it, or the claim would be sent again. */
interface AcceptedClaim {
  orderId: number
  claimDataId: number
  claimType: ClaimKind
  step: ClaimRunStep
  /** Stage to set, only for diabetes; chosen by the server by default. */
  stage?: string
}

const PAUSE_MS = 1500
const isSame = (one: AcceptedClaim, other: AcceptedClaim) =>
  one.claimDataId === other.claimDataId && one.claimType === other.claimType && one.step === other.step

const keyOf = (company: string | number) => `acceptedClaims_${company}`
/** Accepted claims that our server has not recorded yet. They survive a restart. */
export const unrecordedClaims = (company = companyKey()): AcceptedClaim[] => storedList(keyOf(company))
const saveUnrecorded = (claims: AcceptedClaim[], company = companyKey()) =>
  localStorage.setItem(keyOf(company), JSON.stringify(claims))

const QUIET = { silent: true, silentUnauthorized: true }

/**
 * The server shows an order as completed with its first claim. Orders for diabetes supplies can have two. Returns whether the order is
 * completed.
 */
async function correctOrderStatus({ claimType, orderId }: AcceptedClaim): Promise<boolean> {
  if (claimType !== 'diabetes') return true
  const { data } = await ask('GET /diabetesClaimData/:orderId', { orderId }, QUIET)
  if (data.every(({ status }) => status === '청구완료')) return true
  await ask('POST /updateClaimDisplayStatus', { orderId, status: '청구진행중' }, QUIET)
  return false
}

/** Returns whether this completes the order's claims. */
async function sendToServer({ stage, ...claim }: AcceptedClaim): Promise<boolean> {
  const { orderId, claimDataId: num, claimType: kind, step } = claim
  const sent = { kind, step, orderId, id: num }
  if (!stage) {
    await ask('POST /claimCrawlResult', claim, QUIET)
    const isCompleted = step === '청구등록' && (await correctOrderStatus(claim))
    await claimLog.clear(sent)
    return isCompleted
  }
  const { data } = await ask('GET /diabetesClaimData/:orderId', { orderId }, QUIET)
  // Staff may have completed or deleted it meanwhile.
  const now = data.find((one) => one.num === num)
  if (!now || now.status === '청구완료') {
    await claimLog.clear(sent)
    return false
  }
  if (!(await claimLog.storeOutcome({ ...sent, name: now.name ?? '' }, 'accepted')))
    throw new Error('접수 확인을 실패 목록에 저장하지 못했습니다.')
  await ask('PUT /diabetesClaimStatus/:num', { num, status: stage }, QUIET)
  return false
}

/** Accepted claims whose stage does not show it. */
export const acceptedClaimIds = (claimType: ClaimKind): Set<number> =>
  new Set([
    ...unrecordedClaims()
      .filter((one) => one.claimType === claimType && one.step === '청구등록')
      .map(({ claimDataId }) => claimDataId),
    ...claimLog.claimIds(claimType, 'accepted'),
  ])

async function store(claim: AcceptedClaim): Promise<boolean> {
  let isCompleted = false
  try {
    isCompleted = await sendToServer(claim)
  } catch (error) {
    console.error('크롤링 결과 확정 실패:', (error as Error).message)
    // 404: the claim has been deleted, so there is nothing to record.
    if ((error as HttpError).response?.status !== 404) return false
  }
  saveUnrecorded(unrecordedClaims().filter((other) => !isSame(other, claim)))
  if (isCompleted) emitPageEvent('claim-display-status-completed', { orderIds: [claim.orderId] })
  return true
}

/**
 * Records the claim on our server, with `others` that the same delegation covers; true if that worked. Otherwise `retryRecording`
 * tries again for the next user of the same company.
 */
export async function recordAccepted(
  accepted: AcceptedClaim,
  others: readonly number[] = [],
  company = companyKey(),
): Promise<boolean> {
  const claims = [accepted.claimDataId, ...others].map((claimDataId) => ({ ...accepted, claimDataId }))
  const known = unrecordedClaims(company).filter((one) => !claims.some((claim) => isSame(one, claim)))
  saveUnrecorded([...known, ...claims], company)
  let areStored = true
  for (const claim of claims) {
    if (company !== companyKey()) return false
    if (await store(claim)) continue
    await pause(PAUSE_MS)
    areStored = company === companyKey() && (await store(claim)) && areStored
  }
  return areStored
}

/** Records the accepted claims that our server has missed. Called before a page reads claims. */
export async function retryRecording(): Promise<void> {
  for (const claim of unrecordedClaims()) await store(claim)
}
