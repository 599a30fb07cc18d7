import type { AssistiveClaim, DiabetesClaim, OxygenClaim } from '@bridge/server'
import { $dialog, ask, tellFailure, tellPage } from '@/core'
import { assistiveClaimOfRow, sentAssistiveClaim } from './assistive/record'
import { diabetesClaimOfRow, sentDiabetesClaim } from './diabetes/record'
import type { AnyClaim, ClaimKind } from './kinds'
import { claimOfRow, sentClaim } from './oxygen/record'

const digits = (text: unknown) => String(text ?? '').replace(/\D/g, '')
const LABELS = { name: '성명', residentNumber: '주민등록번호', phone: '전화번호' }
type Patient = Record<keyof typeof LABELS, string>
type Named = { [Field in 'name' | 'resident' | 'number' | 'phone1']?: string | null }

/** Whom an order is for, as its claims say it. */
export const patientOf = ({ name, resident, number, phone1 }: Named): Patient => ({
  name: name?.trim() ?? '',
  residentNumber: digits(resident || number).slice(0, 13),
  phone: digits(phone1),
})

/** What a claim still says as its order did before it was corrected. */
export function correctionsOf(claim: AnyClaim, before: Patient, now: Patient): Partial<Patient> {
  const said = patientOf({ name: claim.name, number: claim.number, phone1: claim.phone })
  const fields = Object.keys(LABELS) as (keyof Patient)[]
  return Object.fromEntries(
    fields
      .filter((field) => now[field] && now[field] !== before[field] && said[field] === before[field])
      .map((field) => [field, now[field]]),
  )
}

const store = {
  oxygen: (num: number, orderId: number, claim: AnyClaim, patient: Partial<Patient>) => {
    const sent = sentClaim({ ...claimOfRow(claim as OxygenClaim), ...patient })
    return ask('PUT /oxygenClaimData/:num', { num, orderId, ...sent }, { silent: true })
  },
  diabetes: (num: number, orderId: number, claim: AnyClaim, patient: Partial<Patient>) => {
    const sent = sentDiabetesClaim({ ...diabetesClaimOfRow(claim as DiabetesClaim), ...patient })
    return ask('PUT /diabetesClaimData/:num', { num, orderId, ...sent }, { silent: true })
  },
  assistance: (num: number, _: number, claim: AnyClaim, patient: Partial<Patient>) => {
    const sent = sentAssistiveClaim({ ...assistiveClaimOfRow(claim as AssistiveClaim), ...patient })
    return ask('PUT /assistanceClaimData/:num', { num, ...sent }, { silent: true })
  },
} satisfies Record<ClaimKind, unknown>

/**
 * A name, number or telephone that was corrected in an order would stay wrong in its claims, in every later one and on the
 * tax documents: they take it over, if the user agrees.
 */
export async function correctClaims(
  kind: ClaimKind,
  orderId: number,
  [before, now]: [before: Named, now: Named],
  read: () => Promise<readonly AnyClaim[]>,
): Promise<void> {
  const [was, is] = [patientOf(before), patientOf(now)]
  if (JSON.stringify(was) === JSON.stringify(is)) return
  try {
    const wrong = (await read())
      .map((claim) => ({ claim, patient: correctionsOf(claim, was, is) }))
      .filter(({ patient }) => Object.keys(patient).length)
    if (!wrong.length) return
    const changed = Object.keys(
      Object.assign({}, ...wrong.map(({ patient }) => patient)),
    ) as (keyof Patient)[]
    const lines = changed.map((field) => `${LABELS[field]}: ${was[field] || '없음'} → ${is[field]}`)
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '청구 정보도 수정할까요?',
      text: [`이 주문의 청구 정보 ${wrong.length}건에 수정 전 내용이 남아 있습니다.`, ...lines].join('\n'),
      ok: '함께 수정',
      cancel: '주문서만 수정',
    })
    if (answer !== 'ok') return
    for (const { claim, patient } of wrong) await store[kind](claim.num, orderId, claim, patient)
  } catch (error) {
    await tellFailure(error, '주문서는 저장되었지만 청구 정보에는 수정 전 내용이 남아 있습니다.')
  }
  if (kind === 'oxygen') tellPage('refresh-oxygen-patients', {})
}
