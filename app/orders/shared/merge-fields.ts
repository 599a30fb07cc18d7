import { deliveryMethodLabel, deliveryStatusLabel, mergeEdits, type Conflict } from '@/core'
import type { OrderFields } from './order-fields'

const HALVES = ['오전', '오후']
const LABELS: Record<keyof OrderFields, string> = {
  name: '고객성함',
  name_tag: '동명이인 구분',
  number: '인정번호 / 주민번호',
  resident: '주민번호',
  email: '이메일',
  guardname: '보호자성함',
  guardtarget: '고객관계',
  phone1: '연락처1',
  phone2: '연락처2',
  centername: '거래처',
  manager: '담당자',
  oxygen_type: '산소 구분',
  install_confirm_time: '설치 확정시간',
  addressnum: '우편번호1',
  address: '주소1',
  addressdetail: '상세주소1',
  addressnum2: '우편번호2',
  address2: '주소2',
  address2detail: '상세주소2',
  orderdate: '주문일자',
  rental_start: '대여 시작일',
  rental_end: '대여 종료일',
  oxygen_first_start: '산소치료 최초시작일',
  oxygen_start: '산소치료 처방시작일',
  oxygen_end: '산소치료 처방종료일',
  diabetes_start: '당뇨 처방시작일',
  diabetes_end: '당뇨 처방종료일',
  delivery_date: '배송요청일',
  delivery_method: '배송방법',
  delivery_status: '배송상태',
  delivery_time: '배송요청 시간',
}

const displayValue = (name: keyof OrderFields, { [name]: value }: OrderFields) =>
  name === 'delivery_method'
    ? deliveryMethodLabel(value)
    : name === 'delivery_status'
      ? deliveryStatusLabel(value)
      : name === 'delivery_time'
        ? HALVES[Number(value)]
        : value

type Name = keyof OrderFields
export const conflictOf = (name: Name, theirs: OrderFields, mine: OrderFields): Conflict => ({
  label: LABELS[name],
  theirs: displayValue(name, theirs),
  mine: displayValue(name, mine),
})

const ADDRESSES: Name[][] = [
  ['address', 'addressnum', 'addressdetail'],
  ['address2', 'addressnum2', 'address2detail'],
]
const PERSON: Name[] = [
  ...(['name', 'name_tag', 'number', 'resident', 'email', 'guardname', 'guardtarget'] as const),
  ...(['phone1', 'phone2'] as const),
  ...ADDRESSES.flat(),
]

const differs = (one: string, other: string) => one.trim() !== other.trim()
const plainNumber = ({ number }: OrderFields) => number.replace(/[\s-]/g, '').toUpperCase()
/** Another person, not a corrected name or an added number. */
const isOtherPerson = (one: OrderFields, other: OrderFields) =>
  plainNumber(one) && plainNumber(other)
    ? plainNumber(one) !== plainNumber(other)
    : differs(one.name, other.name)

/**
 * `mergeEdits` for an order. Where one side has replaced the customer or an address, its fields merge as a whole: guardian and
 * postcode belong to the customer and the address they came with.
 */
export function mergeFields(base: OrderFields, mine: OrderFields, theirs: OrderFields) {
  const { merged, conflicts, base: next } = mergeEdits(base, mine, theirs)
  const isReplaced = (isOther: (one: OrderFields, other: OrderFields) => boolean) =>
    isOther(base, mine) || isOther(base, theirs)
  const wholes = isReplaced(isOtherPerson)
    ? [PERSON]
    : ADDRESSES.filter(([street]) => isReplaced((one, other) => differs(one[street], other[street])))
  for (const names of wholes) {
    const isEdited = (side: OrderFields) => names.some((name) => differs(side[name], base[name]))
    if (!isEdited(mine) || !isEdited(theirs)) continue
    for (const name of names) {
      merged[name] = mine[name]
      if (!differs(theirs[name], base[name]) || !differs(theirs[name], mine[name])) continue
      next[name] = base[name]
      if (!conflicts.includes(name)) conflicts.push(name)
    }
  }
  return { merged, conflicts: conflicts.map((name) => conflictOf(name, theirs, mine)), base: next }
}
