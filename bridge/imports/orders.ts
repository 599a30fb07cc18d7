import { ORDER_COLUMNS } from './columns'
import { amountIn } from './amount'
import { dayOfText } from './day'

const DAYS = ['주문일자', '대여시작일', '대여종료일', '산소 최초시작일', '처방시작일', '처방종료일']

/** How many pieces a cell means: an empty one is one piece, and none are no order (NaN). */
export function piecesOf(written: unknown): number {
  const text = String(written ?? '').trim()
  return text ? amountIn(text) || NaN : 1
}

/** Why a row of an order workbook becomes no order; "" when it does. */
export function orderFault(row: Readonly<Record<string, unknown>>): string {
  const text = (header: keyof typeof ORDER_COLUMNS) => String(row[header] ?? '').trim()
  if (!text('고객명')) return '고객명이 없습니다.'
  if (!text('주문일자')) return "'주문일자' 값이 비어 있습니다. 엑셀에서 해당 칸을 채운 뒤 다시 올려주세요."
  const wrong = DAYS.find((header) => text(header) && !dayOfText(text(header)))
  if (wrong) return `'${wrong}' 의 날짜 형식이 올바르지 않습니다. (입력값: ${text(wrong)})`
  return piecesOf(row['수량']) ? '' : `'수량' 값이 숫자가 아닙니다. (입력값: ${text('수량')})`
}
