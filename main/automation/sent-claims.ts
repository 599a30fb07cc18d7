import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isClaimTask, type CrawlTask, type SentClaim } from '@bridge'
import { userData } from '../paths'
import { firstGiven } from './common/task-fields'

const REMEMBERED_FOR = 60 * 24 * 3600 * 1000

/** What a claim is known by. It names no patient, so the file may lie open. */
export type ClaimKey = Pick<SentClaim, 'type' | 'companyKey' | 'orderId' | 'claimDataId'>

/** Null for a task that names no order; such a claim cannot be known again. */
export function claimKeyOf({ type, rental_info, companykey }: Partial<CrawlTask>): ClaimKey | null {
  const orderId = firstGiven(rental_info?.order_id)
  if (!isClaimTask(type) || !orderId) return null
  const companyKey = firstGiven(rental_info?.company_key, companykey)
  return { type, companyKey, orderId, claimDataId: firstGiven(rental_info?.claim_data_id) || null }
}

/** A task that does not name its claim record may be for any of the order's. */
export const isSameClaim = (one: ClaimKey, other: ClaimKey) =>
  one.type === other.type &&
  one.companyKey === other.companyKey &&
  one.orderId === other.orderId &&
  (!one.claimDataId || !other.claimDataId || one.claimDataId === other.claimDataId)

const file = () => join(userData(), 'nhis-pw', 'sent-claims.json')

/** Throws when there is a list that cannot be read: a claim that may be in it must not go out unasked. */
function read(): SentClaim[] {
  let text
  try {
    text = readFileSync(file(), 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
  const { claims } = JSON.parse(text) as { claims: SentClaim[] | object }
  // Versions before this one kept a table that nobody can read back.
  return Array.isArray(claims) ? claims.filter(({ sentAt }) => Date.now() - sentAt < REMEMBERED_FOR) : []
}

function write(claims: SentClaim[]) {
  mkdirSync(dirname(file()), { recursive: true, mode: 0o700 })
  writeFileSync(file() + '.new', JSON.stringify({ claims }), { mode: 0o600, flush: true })
  renameSync(file() + '.new', file())
}

export const sentClaims = (companyKey: string | number): SentClaim[] =>
  read()
    .filter((claim) => claim.companyKey === String(companyKey))
    .sort((a, b) => b.sentAt - a.sentAt)

/** When this claim went out before, or may have. */
export const earlierSent = (key: ClaimKey) => read().findLast((claim) => isSameClaim(claim, key))

/** Before the claim leaves, and again when the insurer has confirmed it. */
export function rememberSent(key: ClaimKey, confirmed: boolean) {
  const others = read().filter((claim) => !isSameClaim(claim, key))
  write([...others, { ...key, sentAt: Date.now(), confirmed }])
}

/** The insurer has certainly not taken it: what was known before holds again. */
export function takeBack(key: ClaimKey, earlier?: SentClaim) {
  const others = read().filter((claim) => !isSameClaim(claim, key))
  write(earlier ? [...others, earlier] : others)
}
