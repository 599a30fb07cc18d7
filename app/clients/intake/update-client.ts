import type { ClientFields } from '@bridge/server'
import { comparePeople, wholeNumber, type PersonRecord } from '@bridge/imports/person'
import {
  $dialog,
  $format,
  $toast,
  ask,
  joinAddress,
  listConflicts,
  saveCompared,
  type Conflict,
} from '@/core'
import { tellTransfersOfClients } from '@/core/order/running-transfers'
import {
  classesOf,
  clientFields,
  formatNumber,
  isBenefitClient,
  normalizeSubType,
  ORDINARY,
  OXYGEN_ELIGIBILITIES,
  phonesOf,
  storedFields,
} from '../client'
import { fetchAllClients } from '../find-clients'
import { mayShareNumber } from '../shared-number'
import { ELIGIBILITY_NAMES, type ClientDetails } from './answers'

/** What a consultation says about a registered client. */
export type Consulted = ClientDetails & { eligibility: string | null }

/** Categories by purchase type. */
const CATEGORIES: Record<string, string> = { oxygen: '산소', diabetes: '당뇨', assistive: '보장구' }

/** What a consultation can correct. Values that look the same are equal. */
const SHOWN: Record<string, (card: ClientFields) => string> = {
  주민등록번호: ({ number }) => formatNumber(number),
  연락처: ({ phone1 }) => $format.phone(phone1),
  주소: ({ address, address_detail }) => joinAddress(address, address_detail),
  자격유형: (card) => classesOf({ ...card, type: '비급여' }).join(' · '),
}

/** "일반" allows no other eligibility, so the client gets the category of the chosen item. */
function classOf(stored: string, eligibility: string, purchaseType: string | null) {
  const category = stored === ORDINARY ? (CATEGORIES[purchaseType ?? ''] ?? stored) : stored
  const claimed =
    category === '산소' && eligibility === '의료급여' ? OXYGEN_ELIGIBILITIES[eligibility] : eligibility
  return { customer_type: category, sub_type: normalizeSubType(category, claimed) }
}

/**
 * The card with the answers that have changed since `before`. Blank ones and "일반" change nothing: staff choose "일반" when they
 * don't know. A complete number is never replaced.
 */
function correct(card: ClientFields, before: Consulted, now: Consulted, purchaseType: string | null) {
  const isNew = (field: keyof Consulted, format = (text: string) => text.trim()) =>
    !!now[field]?.trim() && format(now[field]) !== format(before[field] ?? '')
  const { residentNumber: number, phone: phone1, address, addressDetail: address_detail } = now
  const eligibility = ELIGIBILITY_NAMES[now.eligibility ?? ''] ?? ORDINARY
  const isNumberOpen = !card.number || (!wholeNumber(card.number) && wholeNumber(number))
  return {
    ...card,
    ...(isNew('residentNumber', formatNumber) && isNumberOpen && { number }),
    ...(isNew('phone', $format.phone) && !phonesOf(card).includes($format.phone(phone1)) && { phone1 }),
    // The detail belongs to its address. The client may have moved since.
    ...(isNew('addressDetail') && address === card.address && { address_detail }),
    ...(isNew('address') && { address, address_detail, address_num: now.zipCode }),
    ...(isNew('eligibility') &&
      eligibility !== ORDINARY &&
      classOf(card.customer_type, eligibility, purchaseType)),
  }
}

/** Another name or another complete number is another person. */
const isOnePerson = (one: PersonRecord, other: PersonRecord) =>
  ['same', 'unclear'].includes(comparePeople(one, other))

/**
 * Asks whether the answers that have changed since `before` correct the client's card. Benefit clients are not edited here; they
 * can have the same ids as others. False: the user wants to correct the resident number first.
 */
export async function updateClient(
  id: number,
  before: Consulted,
  now: Consulted,
  purchaseType: string | null,
): Promise<boolean> {
  const person = { name: now.name, number: now.residentNumber }
  const isUnchanged = JSON.stringify(before) === JSON.stringify(now)
  if (isUnchanged || !isOnePerson(person, { name: before.name, number: before.residentNumber })) return true

  async function compare() {
    const found = (await fetchAllClients('', before.name.trim())).filter(
      ({ name, number, ...client }) => client.id === id && isOnePerson(person, { name, number }),
    )
    const client = found.find((one) => !isBenefitClient(one))
    const card = clientFields(client ?? found[0] ?? {})
    const corrected = correct(card, before, now, purchaseType)
    const differences = Object.entries(SHOWN)
      .map(([label, show]) => ({ label, theirs: show(card), mine: show(corrected) }))
      .filter(({ theirs, mine }) => theirs !== mine)
    return { corrected, differences, conflicts: client ? differences : [], isBenefit: found.length > 0 }
  }
  let isNumberWrong = false
  async function mayCorrect(differences: readonly Conflict[]): Promise<boolean> {
    const answer = await $dialog.confirm({
      kind: 'question',
      title: '고객 카드도 수정할까요?',
      html: listConflicts(differences, ['항목', '고객 카드', '상담 내용']),
      ok: '카드 수정',
      cancel: '그대로 두기',
      focus: 'cancel',
      width: '560px',
    })
    if (answer !== 'ok') return false
    const isNumbered = differences.some(({ label }) => label === '주민등록번호')
    isNumberWrong = isNumbered && !(await mayShareNumber([{ id, ...person }]))
    return !isNumberWrong
  }
  await saveCompared(
    compare,
    async ({ corrected, differences, conflicts, isBenefit }, request) => {
      if (conflicts.length) {
        await ask('PUT /updateRecipient', { ...storedFields(corrected), num: id }, request)
        const isNewClass = conflicts.some(({ label }) => label === '자격유형')
        if (isNewClass && corrected.sub_type === '기초') void tellTransfersOfClients([id])
      } else if (differences.length)
        $toast.info(
          '고객 카드는 그대로입니다',
          isBenefit
            ? '급여 고객의 정보는 상담 내용으로 바뀌지 않습니다.'
            : `${before.name} 님의 카드가 그 사이 바뀌었거나 삭제되었습니다. 고객 목록을 확인해주세요.`,
        )
    },
    mayCorrect,
  )
  return !isNumberWrong
}
