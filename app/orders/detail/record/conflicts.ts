/*
 * Turns fields and lines that differ between a stored and an edited order into labelled pairs of
 * readable texts. Fields with coded values are translated first, and a line is condensed into one
 * text, so that both versions can be compared side by side.
 */
import { $format, deliveryMethodLabel, deliveryStatusLabel, type Conflict } from '@/core'
import type { OrderLine } from '../../shared/line'
import type { LineConflict } from './merge-lines'
import type { OrderFields } from './order-fields'

/**
 * Indexed by the delivery time: "0" reads as 오전 and "1" as 오후.
 */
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

/**
 * Both versions pass through here, so equal codes give equal texts. Fields without a code are
 * shown as they are.
 */
const written = (name: keyof OrderFields, { [name]: value }: OrderFields) =>
  name === 'delivery_method'
    ? deliveryMethodLabel(value)
    : name === 'delivery_status'
      ? deliveryStatusLabel(value)
      : name === 'delivery_time'
        ? HALVES[Number(value)]
        : value

export const fieldConflicts = (
  names: readonly (keyof OrderFields)[],
  theirs: OrderFields,
  mine: OrderFields,
): Conflict[] =>
  names.map((name) => ({ label: LABELS[name], theirs: written(name, theirs), mine: written(name, mine) }))

/**
 * An undefined line is one that this side has deleted. Empty facts and units without details are
 * left out, so no separators stand alone.
 */
function lineText(line: OrderLine | undefined): string {
  if (!line) return '삭제됨'
  const { trade, quantity, loosePieces, price, option, units } = line
  const pieces = units.map((unit) =>
    [unit.barcode, unit.size, unit.color, unit.note].filter(Boolean).join(' '),
  )
  // Two packs and three loose pieces read "2개 + 낱개 3"; without loose pieces it is just "2개".
  const count = `${quantity}개${loosePieces ? ` + 낱개 ${loosePieces}` : ''}`
  return [trade, count, $format.price(price), option, ...pieces].filter(Boolean).join(' · ')
}

/**
 * The name comes from the edited line if the stored one was deleted.
 */
export const lineConflicts = (conflicts: readonly LineConflict[]): Conflict[] =>
  conflicts.map(({ theirs, mine }) => ({
    label: `품목 ${(theirs ?? mine)?.item.name ?? ''}`,
    theirs: lineText(theirs),
    mine: lineText(mine),
  }))
