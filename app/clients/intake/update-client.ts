import { $toast, ask, compareEdits, saveCompared } from '@/core'
import {
  clientFields,
  isBenefitClient,
  normalizeSubType,
  ORDINARY,
  OXYGEN_ELIGIBILITIES,
  storedFields,
} from '../client'
import { fetchAllClients } from '../find-clients'
import { mayShareNumber } from '../shared-number'
import { ELIGIBILITY_NAMES, type ClientDetails } from './answers'

/** Fields of a client that a consultation can change. */
const LABELS = {
  name: '이름',
  number: '주민등록번호',
  phone1: '연락처',
  phone2: '보호자 연락처',
  address: '주소',
  address_detail: '상세주소',
  sub_type: '자격유형',
}
/** Categories by purchase type. */
const CATEGORIES: Record<string, string> = { oxygen: '산소', diabetes: '당뇨', assistive: '보장구' }

/** What a consultation says about a registered client. */
export type Consulted = ClientDetails & { eligibility: string | null }

const fieldsOf = (client: Consulted) => ({
  name: client.name.trim(),
  number: client.residentNumber.trim(),
  phone1: client.phone.trim(),
  phone2: client.guardianPhone.trim(),
  address: client.address.trim(),
  address_detail: client.addressDetail.trim(),
  sub_type: ELIGIBILITY_NAMES[client.eligibility ?? ''] ?? ORDINARY,
})

/** "일반" allows no other eligibility, so the client gets the category of the chosen item. */
function classOf(stored: string, eligibility: string, purchaseType: string | null) {
  const category =
    stored === ORDINARY && eligibility !== ORDINARY ? (CATEGORIES[purchaseType ?? ''] ?? stored) : stored
  const claimed =
    category === '산소' && eligibility === '의료급여' ? OXYGEN_ELIGIBILITIES[eligibility] : eligibility
  return { customer_type: category, sub_type: normalizeSubType(category, claimed) }
}

/**
 * Stores what has changed since the client was chosen. Benefit clients are not edited here; they can have the same ids as others.
 * False: the user cancelled.
 */
export async function updateClient(
  id: number,
  before: Consulted,
  now: Consulted,
  purchaseType: string | null,
): Promise<boolean> {
  const [base, mine] = [fieldsOf(before), fieldsOf(now)]
  if (JSON.stringify(base) === JSON.stringify(mine)) return true
  const isRenamed = base.name !== mine.name || base.number !== mine.number
  if (isRenamed && !(await mayShareNumber([{ id, ...mine }]))) return false

  // If the response was lost, the client may have the new name already.
  const names = [...new Set([base.name, mine.name])]
  const compare = async () => {
    const known = (await Promise.all(names.map((name) => fetchAllClients('', name)))).flat()
    const chosen = known.filter((one) => one.id === id && names.includes(one.name.trim()))
    const client = chosen.find((one) => !isBenefitClient(one))
    if (!client) return { conflicts: [], isBenefit: chosen.length > 0 }
    const stored = clientFields(client)
    const { merged, conflicts } = compareEdits(LABELS, base, mine, stored)
    const { sub_type, address } = merged
    const isMoved = address !== stored.address
    const fields = {
      ...stored,
      ...merged,
      address_num: isMoved ? now.zipCode : stored.address_num,
      ...(sub_type !== stored.sub_type && classOf(stored.customer_type, sub_type, purchaseType)),
    }
    return { conflicts, fields }
  }
  return saveCompared(compare, async ({ fields, isBenefit }, request) => {
    if (fields) await ask('PUT /updateRecipient', { ...storedFields(fields), num: id }, request)
    else if (isBenefit)
      $toast.info('고객 정보는 그대로입니다', '급여 고객의 정보는 상담 내용으로 바뀌지 않습니다.')
    else
      $toast.warning(
        '고객 정보를 저장하지 못했습니다',
        `${base.name} 님은 그 사이 이름이 바뀌었거나 삭제되었습니다. 고객 목록을 확인해주세요.`,
      )
    return true
  })
}
