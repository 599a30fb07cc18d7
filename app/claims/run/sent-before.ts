import { ACCEPTED_END, UNKNOWN_END } from '@bridge/index'
import {
  $dialog,
  $format,
  CanceledError,
  companyKey,
  desktop,
  dialogParagraph,
  dialogTable,
  timeOfServer,
} from '@/core'
import { currentOperation } from '@/core/http/operation'
import type { ClaimKind } from '../kinds'
import { claimLog, type ClaimEntry, type ClaimRef } from './claim-log'
import { taskTypeOf } from './claim-task'
import { unrecordedClaims } from './accepted-claims'

const STATES = {
  sending: '다른 컴퓨터에서 보내는 중',
  unknown: UNKNOWN_END,
  accepted: ACCEPTED_END,
}
export type SentState = keyof typeof STATES
interface Earlier {
  /** Epoch milliseconds. */
  sentAt?: number
  state: SentState
}

/** The earlier attempt, by any computer of the company, to send a claim whose stage does not show it. */
export function sentStateOf(claim: ClaimRef): Earlier | undefined {
  const isUnrecorded = unrecordedClaims().some(
    (one) => one.claimType === claim.kind && one.claimDataId === claim.id && one.step === claim.step,
  )
  if (isUnrecorded) return { state: 'accepted' }
  const [entry] = claimLog.sent(claim)
  return entry && { sentAt: timeOfServer(entry.created_at), state: entry.state as SentState }
}

/**
 * Claims that this or another computer has sent or may have sent. The host remembers accepted claims for 60 days, but staff
 * may have reopened them since: that counts only if the shared log cannot be read.
 */
export async function findEarlierAttempts<Claim extends ClaimRef>(
  claims: readonly Claim[],
): Promise<Map<Claim, Earlier>> {
  const operation = currentOperation()
  const unread = new Set<ClaimKind>()
  const read = (kind: ClaimKind) =>
    claimLog.read(kind).catch((error: Error) => {
      console.error('실패 목록 로드 실패:', error.message)
      unread.add(kind)
    })
  // At the same time: a request after the host's response would belong to no click, and show no notice about a long wait.
  const [sent = []] = await Promise.all([
    desktop()?.getSentClaims(companyKey()),
    ...[...new Set(claims.map(({ kind }) => kind))].map(read),
  ])
  // The user has ended the wait for a read, which is logged as a failure: the claim must not be sent.
  if (operation?.state === 'canceled') throw new CanceledError({ url: '' })
  const find = (claim: Claim): Earlier | undefined => {
    const type = taskTypeOf(claim.kind, claim.step)
    const own = sent.find((one) => one.type === type && one.claimDataId === String(claim.id))
    if (own && !own.confirmed) return { sentAt: own.sentAt, state: 'unknown' }
    if (own && unread.has(claim.kind)) return { sentAt: own.sentAt, state: 'accepted' }
    return sentStateOf(claim)
  }
  return new Map(
    claims.flatMap((claim): [Claim, Earlier][] => {
      const earlier = find(claim)
      return earlier ? [[claim, earlier]] : []
    }),
  )
}

const LOOK = [
  dialogParagraph('다시 보내면 같은 청구가 두 번 접수될 수 있습니다.'),
  dialogParagraph('공단 청구내역에서 접수 여부를 먼저 확인해 주세요.'),
]
const tableOf = (earlier: ReadonlyMap<ClaimRef, Earlier>) =>
  dialogTable(
    [...earlier].map(([{ name = '', step }, { sentAt, state }]) => [
      name,
      step,
      sentAt ? $format.minute(sentAt) : '-',
      STATES[state],
    ]),
  )

/**
 * Asks before a claim that has been or may have been sent is sent again; null: do not send it. Claims for assistive devices
 * have no list of failures, so the user can delete their log entries here. `isCompleted`: the claim's stage is "청구완료".
 */
export async function askAboutSentClaim(
  claim: ClaimRef,
  isCompleted = false,
): Promise<{ again: boolean } | null> {
  const earlier = await findEarlierAttempts([claim])
  if (isCompleted && !earlier.size) earlier.set(claim, { state: 'accepted' })
  if (!earlier.size) return { again: false }
  const entries = claimLog.sent(claim)
  // Without its entry, a claim in progress could be sent twice.
  const isListed =
    claim.kind === 'assistance' && entries.length > 0 && entries.every(({ state }) => state !== 'sending')
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '이미 공단에 보낸 청구',
    html: [...LOOK, tableOf(earlier)].join(''),
    ok: '다시 보내기',
    ...(isListed && { other: '확인함, 기록만 삭제' }),
    cancel: '취소',
    danger: true,
    focus: 'cancel',
    width: '640px',
  })
  if (answer === 'other') await claimLog.clear(claim)
  if (answer !== 'ok') return null
  claimLog.allowAgain(entries)
  return { again: true }
}

/**
 * The same for many claims, with one question for all. Returns the claims to send, and which of them are sent `again`.
 */
export async function askAboutSent<Claim extends ClaimRef>(
  claims: readonly Claim[],
): Promise<{ claims: readonly Claim[]; again: ReadonlySet<Claim> } | null> {
  const earlier = await findEarlierAttempts(claims)
  if (!earlier.size) return { claims, again: new Set() }
  // A colleague may send one of them while the question is open.
  const entries = [...earlier.keys()].flatMap((claim): ClaimEntry[] => claimLog.sent(claim))
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: `이미 공단에 보낸 청구 ${earlier.size}건`,
    html: [...LOOK, tableOf(earlier)].join(''),
    ok: '제외하고 진행',
    other: '포함하여 다시 보내기',
    cancel: '취소',
    danger: 'other',
    focus: 'ok',
    width: '640px',
  })
  if (!answer) return null
  if (answer === 'other') {
    claimLog.allowAgain(entries)
    return { claims, again: new Set(earlier.keys()) }
  }
  return { claims: claims.filter((claim) => !earlier.has(claim)), again: new Set() }
}
