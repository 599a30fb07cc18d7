import { withoutSpaces } from '@bridge/imports/person'
import type { AssistiveClaim, DiabetesClaim, OxygenClaim } from '@bridge/server'
import { $dialog, ask, emitPageEvent, saveCompared, showFailure, type EditRequest } from '@/core'
import { firstNumberOf } from '@/core/text/digits'
import { residentNumberOf } from '@/core/text/person'
import { assistiveClaimOfRow, sentAssistiveClaim } from './assistive/record'
import { diabetesClaimOfRow, sentDiabetesClaim } from './diabetes/record'
import type { AnyClaim, ClaimKind } from './kinds'
import { claimOfRow, sentClaim } from './oxygen/record'
import { acceptedClaimIds } from './run/accepted-claims'

const LABELS = { name: '성명', residentNumber: '주민등록번호', phone: '전화번호' }
type Patient = Record<keyof typeof LABELS, string>
export type Named = { [Field in 'name' | 'resident' | 'number' | 'phone1']?: string | null }

/** The patient of an order or claim, in one format for comparison. */
const patientOf = ({ name, resident, number, phone1 }: Named): Patient => ({
  name: name?.trim() ?? '',
  residentNumber: residentNumberOf({ number, resident }),
  phone: firstNumberOf(phone1),
})

/** The corrected fields that still have their old value in the claim. */
function correctionsOf(claim: AnyClaim, before: Patient, now: Patient): Partial<Patient> {
  const said = patientOf({ name: claim.name, number: claim.number, phone1: claim.phone })
  const fields = Object.keys(LABELS) as (keyof Patient)[]
  return Object.fromEntries(
    fields
      .filter((field) => now[field] && now[field] !== before[field] && said[field] === before[field])
      .map((field) => [field, now[field]]),
  )
}

type Store = (
  claim: AnyClaim,
  orderId: number,
  patient: Partial<Patient>,
  request: EditRequest,
) => Promise<unknown>
const store: Record<ClaimKind, Store> = {
  oxygen(claim, orderId, patient, request) {
    const sent = sentClaim({ ...claimOfRow(claim as OxygenClaim), ...patient })
    return ask('PUT /oxygenClaimData/:num', { num: claim.num, orderId, ...sent }, request)
  },
  diabetes(claim, orderId, patient, request) {
    const sent = sentDiabetesClaim({ ...diabetesClaimOfRow(claim as DiabetesClaim), ...patient })
    return ask('PUT /diabetesClaimData/:num', { num: claim.num, orderId, ...sent }, request)
  },
  assistance(claim, _, patient, request) {
    const sent = sentAssistiveClaim({ ...assistiveClaimOfRow(claim as AssistiveClaim), ...patient })
    return ask('PUT /assistanceClaimData/:num', { num: claim.num, ...sent }, request)
  },
}

/** A claim that the insurer has accepted must not change, even if our server has not recorded that yet. */
export const isBilled = (kind: ClaimKind, { num, status }: AnyClaim) =>
  status === '청구완료' || acceptedClaimIds(kind).has(num)

/** Offers to copy corrected patient data from an order to its open claims. Later claims and tax documents are based on them. */
export async function correctClaims(
  kind: ClaimKind,
  orderId: number,
  [before, now]: [before: Named, now: Named],
  read: () => Promise<readonly AnyClaim[]>,
): Promise<void> {
  const [was, is] = [patientOf(before), patientOf(now)]
  if (JSON.stringify(was) === JSON.stringify(is)) return
  try {
    const readOutdated = async () =>
      (await read())
        .filter((claim) => !isBilled(kind, claim))
        .map((claim) => ({ claim, patient: correctionsOf(claim, was, is) }))
        .filter(({ patient }) => Object.keys(patient).length)
    const outdated = await readOutdated()
    if (!outdated.length) return
    const changed = Object.keys(
      Object.assign({}, ...outdated.map(({ patient }) => patient)),
    ) as (keyof Patient)[]
    const lines = changed.map((field) => `${LABELS[field]}: ${was[field] || '없음'} → ${is[field]}`)
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '청구 정보도 수정할까요?',
      text: [`이 주문의 청구 정보 ${outdated.length}건에 수정 전 내용이 남아 있습니다.`, ...lines].join('\n'),
      ok: '함께 수정',
      cancel: '주문서만 수정',
      focus: 'cancel',
    })
    if (answer !== 'ok') return
    for (const { claim: seen } of outdated) {
      // The claim may have changed since: only the patient's fields are replaced.
      const read = async () => ({
        now: (await readOutdated()).find(({ claim }) => claim.num === seen.num),
        conflicts: [],
      })
      await saveCompared(
        read,
        async ({ now }, request) => now && store[kind](now.claim, orderId, now.patient, request),
      )
    }
  } catch (error) {
    await showFailure(error, '주문서는 저장되었지만 청구 정보에는 수정 전 내용이 남아 있습니다.')
  }
  if (kind === 'oxygen') emitPageEvent('refresh-oxygen-patients', {})
}

/** Ignores spaces in names, and numbers that are masked or incomplete. */
function areDifferent(one: Patient, other: Patient): boolean {
  const [name, otherName] = [one.name, other.name].map(withoutSpaces)
  const [number, otherNumber] = [one.residentNumber, other.residentNumber]
  const areKnown = number.length === 13 && otherNumber.length === 13
  return Boolean(name && otherName && name !== otherName) || (areKnown && number !== otherNumber)
}

type Claimed = Pick<Patient, 'name' | 'residentNumber'>

const describe = ({ name, residentNumber }: Patient) =>
  [name || '이름 없음', residentNumber.slice(0, 6)].filter(Boolean).join(' · ')

/** Both patients as text if order and claim name different people, otherwise null. */
export function patientMismatch(
  order: Named | null | undefined,
  { name, residentNumber }: Claimed,
): { order: string; claim: string } | null {
  const [now, before] = [patientOf(order ?? {}), patientOf({ name, number: residentNumber })]
  return areDifferent(now, before) ? { order: describe(now), claim: describe(before) } : null
}

/** Asks who a new claim is for if order and earlier claim name different people. Null: cancelled. */
export async function askClaimPatient(
  order: Named | null | undefined,
  earlier: Claimed,
): Promise<'same' | 'order' | 'claim' | null> {
  const mismatch = patientMismatch(order, earlier)
  if (!mismatch) return 'same'
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '누구의 청구인가요?',
    text: `주문서와 이전 청구의 환자가 다릅니다.\n주문서: ${mismatch.order}\n이전 청구: ${mismatch.claim}`,
    ok: '주문서의 환자',
    other: '이전 청구의 환자',
    cancel: '취소',
    focus: 'cancel',
  })
  return answer && (answer === 'ok' ? 'order' : 'claim')
}
