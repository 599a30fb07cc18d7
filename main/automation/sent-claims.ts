import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isClaimTask, type CrawlTask, type SentClaim } from '@bridge'
import { userData } from '../paths'
import { moveFile } from '../platform/move-file'
import { firstGiven } from './common/task-fields'

const RETENTION_MS = 60 * 24 * 3600 * 1000

/** Identifies a claim. It names no patient, so the file needs no encryption. */
export type ClaimKey = Pick<SentClaim, 'type' | 'companyKey' | 'orderId' | 'claimDataId'>

/** Null for a task without an order: such a claim can't be recognised later. */
export function claimKeyOf({ type, rental_info, companykey }: Partial<CrawlTask>): ClaimKey | null {
  const orderId = firstGiven(rental_info?.order_id)
  if (!isClaimTask(type) || !orderId) return null
  const companyKey = firstGiven(rental_info?.company_key, companykey)
  return { type, companyKey, orderId, claimDataId: firstGiven(rental_info?.claim_data_id) || null }
}

/** A key without `claimDataId` matches every claim of its order. */
export const isSameClaim = (one: ClaimKey, other: ClaimKey) =>
  one.type === other.type &&
  one.companyKey === other.companyKey &&
  one.orderId === other.orderId &&
  (!one.claimDataId || !other.claimDataId || one.claimDataId === other.claimDataId)

const file = () => join(userData(), 'nhis-pw', 'sent-claims.json')

/** The last list. It is newer than the file while another program has that open. */
let latest: SentClaim[] | undefined

/** Throws if the file exists but is unreadable: it may list the claim that is about to be sent. */
function readFile(): SentClaim[] {
  let text
  try {
    text = readFileSync(file(), 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
  const { claims } = JSON.parse(text) as { claims: SentClaim[] | object }
  // Earlier versions stored an object that can't be converted.
  return Array.isArray(claims) ? claims : []
}

const read = () => (latest ??= readFile()).filter(({ sentAt }) => Date.now() - sentAt < RETENTION_MS)

let writing: Promise<void> = Promise.resolve()

/** Rejects if the file can't be written. The list stays in memory, and the next change writes it. */
function write(claims: SentClaim[]): Promise<void> {
  latest = claims
  const written = writing.then(async () => {
    mkdirSync(dirname(file()), { recursive: true, mode: 0o700 })
    writeFileSync(file() + '.new', JSON.stringify({ claims: latest }), { mode: 0o600, flush: true })
    await moveFile(file() + '.new', file())
  })
  writing = written.catch(() => {})
  return written
}

export const sentClaims = (companyKey: string | number): SentClaim[] =>
  read()
    .filter((claim) => claim.companyKey === String(companyKey))
    .sort((a, b) => b.sentAt - a.sentAt)

/** The last record of this claim as sent or possibly sent. */
export const findSentClaim = (key: ClaimKey) => read().findLast((claim) => isSameClaim(claim, key))

/** Called before the claim is sent, and again when the insurer has confirmed it. */
export function recordSentClaim(key: ClaimKey, confirmed: boolean) {
  const others = read().filter((claim) => !isSameClaim(claim, key))
  return write([...others, { ...key, sentAt: Date.now(), confirmed }])
}

/** Called when the insurer certainly did not accept the claim. Restores the earlier record. */
export function restoreSentClaim(key: ClaimKey, earlier?: SentClaim) {
  const others = read().filter((claim) => !isSameClaim(claim, key))
  return write(earlier ? [...others, earlier] : others)
}
