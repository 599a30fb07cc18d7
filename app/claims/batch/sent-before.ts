import { $dialog, companyKey, desktop, dialogParagraph, dialogTable } from '@/core'
import type { ClaimKind } from '../kinds'
import { taskTypeOf, type ClaimRunStep } from '../run/claim-task'
import { claimsSentForGood } from '../run/stored-results'
import { automationFailures, unknownEndOf } from './failures'

interface Wanted {
  kind: ClaimKind
  step: ClaimRunStep
  id: number
  orderId: number
  name: string
}

const moment = new Intl.DateTimeFormat('ko-KR', {
  dateStyle: 'short',
  timeStyle: 'short',
  hourCycle: 'h23',
  timeZone: 'Asia/Seoul',
})

/**
 * Which of them went out before, or may have: of those from this computer the host knows for some weeks and the page for
 * good, of those from another one the list of failures.
 */
export async function sentBefore<Claim extends Omit<Wanted, 'name'>>(claims: readonly Claim[]) {
  const sent = (await desktop()?.getSentClaims(companyKey())) ?? []
  await Promise.all([...new Set(claims.map(({ kind }) => kind))].map(automationFailures.load))
  return new Map(
    claims.flatMap((claim): [Claim, { sentAt?: number; confirmed: boolean }][] => {
      const type = taskTypeOf(claim.kind, claim.step)
      const found = sent.find((one) => one.type === type && one.claimDataId === String(claim.id))
      if (found) return [[claim, found]]
      const isKept = claim.step === '청구등록' && claimsSentForGood(claim.kind).has(claim.id)
      if (isKept) return [[claim, { confirmed: true }]]
      const lost = unknownEndOf(claim)
      return lost ? [[claim, { sentAt: Date.parse(lost.created_at), confirmed: false }]] : []
    }),
  )
}

/**
 * Claims that went out before, or may have, go again only after a question; it is asked here, once for all. Answers those
 * that go, and which of them go again; null when the user would rather look first.
 */
export async function askAboutSent<Claim extends Wanted>(
  claims: readonly Claim[],
): Promise<{ claims: readonly Claim[]; again: ReadonlySet<Claim> } | null> {
  const earlier = await sentBefore(claims)
  if (!earlier.size) return { claims, again: new Set() }
  const lines = [...earlier].map(([{ name, step }, { sentAt, confirmed }]) => [
    name,
    step,
    sentAt ? moment.format(sentAt) : '-',
    confirmed ? '접수 확인됨' : '접수 여부 모름',
  ])
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: `이미 공단에 보낸 청구 ${earlier.size}건`,
    html: [
      dialogParagraph('다시 보내면 같은 청구가 두 번 접수될 수 있습니다.'),
      dialogParagraph('공단 청구내역에서 접수 여부를 먼저 확인해 주세요.'),
      dialogTable(lines),
    ].join(''),
    ok: '제외하고 진행',
    other: '포함하여 다시 보내기',
    cancel: '취소',
    danger: 'other',
    focus: 'ok',
    width: '640px',
  })
  if (!answer) return null
  if (answer === 'other') return { claims, again: new Set(earlier.keys()) }
  return { claims: claims.filter((claim) => !earlier.has(claim)), again: new Set() }
}
