/*
 * Works out which earlier orders belong to a client and what can be copied from one of them,
 * without requests or state of its own. Rows found by name are first narrowed to the client's own
 * diabetes orders. The lines and claims of a chosen order then become one content object, from
 * which the options and the loadable items are derived. Labels and values are prepared for
 * display, while the raw claim and source lines are kept alongside for copying.
 */
import type { DiabetesClaim, OrderListRow, StoredLine } from '@bridge/server'
import { isSensorClaim } from '@/claims'
import { commaList } from '@/core/order/comma-list'
import { numberOf, textOf } from '@/core/order/order-record'
import { dayOf } from '@/core/text/days'
import type { PickedClient, PreviousOrderParts } from '../picked'

/** One earlier diabetes order of a client. */
export interface PreviousOrderEntry {
  num: number
  orderdate: string
  summary: string
  claim_display_status: string
}

/**
 * Makes numbers comparable whatever their punctuation or case: "12-ab" and "12AB" both give
 * "12AB". A missing number gives an empty string.
 */
const normalizeNumber = (number: unknown): string =>
  String(number ?? '')
    .replace(/[^0-9a-z]/gi, '')
    .toUpperCase()

/** Whether earlier orders can be found. Only the number distinguishes people of one name. */
export const isIdentified = ({ name, number }: PickedClient): boolean =>
  textOf(name) !== '' && normalizeNumber(number) !== ''

/**
 * Applied after filtering and sorting, so rows of other people never use up these places.
 */
const ORDERS_SHOWN = 20

function summaryOf(row: OrderListRow): string {
  // Three names give the first one followed by "외 2건".
  const names = commaList(row.b_name3 || row.name2)
  if (!names.length) return '품목 없음'
  return names.length > 1 ? `${names[0]} 외 ${names.length - 1}건` : names[0]
}

/** The client's own diabetes orders among those found by name, newest first. */
export function earlierOrdersOf(client: PickedClient, rows: OrderListRow[]): PreviousOrderEntry[] {
  // Callers must check isIdentified first: two missing numbers both normalize to an empty string
  // and would match. Dates are cut to days before sorting, so orders of one day are ranked by
  // number and not by time.
  return rows
    .filter(
      (row) =>
        textOf(row.order_name || row.name) === textOf(client.name) &&
        normalizeNumber(row.number) === normalizeNumber(client.number) &&
        !row.is_canceled &&
        row.hasDiabetesProduct,
    )
    .map((row) => ({
      num: row.num,
      orderdate: dayOf(row.orderdate),
      summary: summaryOf(row),
      claim_display_status: textOf(row.claim_display_status),
    }))
    .sort((a, b) => (a.orderdate === b.orderdate ? b.num - a.num : a.orderdate < b.orderdate ? 1 : -1))
    .slice(0, ORDERS_SHOWN)
}

interface PreviewItem {
  label: string
  quantity: number
  price: number
  /** Can be copied into a new order. */
  loadable: boolean
  /**
   * The stored line is kept whole, because a copy needs more fields than the preview shows.
   */
  source: StoredLine
}

/**
 * An empty value means that nothing was entered; optionsOf counts the others.
 */
type LabelledValue = [label: string, value: string]

export interface OrderContent {
  items: PreviewItem[]
  claim: { raw: DiabetesClaim; calcRows: LabelledValue[]; doctorRows: LabelledValue[] } | null
}

/**
 * A rented line ('대여') takes its rental price, any other its purchase price. Lines without a
 * product id, from the hub or catalog, or belonging to a set are shown but cannot be copied.
 */
function toItem(line: StoredLine): PreviewItem {
  return {
    label: line.name3 || line.name2 || line.name || '품목',
    quantity: numberOf(line.quantity),
    price: numberOf(line.selected_target === '대여' ? line.rentprice : line.buyprice),
    loadable: Boolean(line.b_product_id && !line.isHubProduct && !line.isCatalogItem && !line.product_set_id),
    source: line,
  }
}

function claimOf(raw: DiabetesClaim): OrderContent['claim'] {
  // The unit is added only to an existing value; a bare "일" would otherwise count as entered.
  const counted = (value: unknown, unit: string) => (textOf(value) ? `${textOf(value)}${unit}` : '')
  return {
    raw,
    calcRows: [
      ['당뇨 유형', textOf(raw.diabetes_type)],
      ['인슐린 사용', textOf(raw.insulin_type)],
      ['처방 일수', counted(raw.payment_days, '일')],
      ['혈당검사 횟수', counted(raw.blood_count, '회')],
      ['인슐린 주사 횟수', counted(raw.insulin_count, '회')],
      ['연속혈당측정기', raw.continuous_glucose ? '사용' : ''],
    ],
    doctorRows: [
      ['상병코드', textOf(raw.disease_code)],
      ['의사 면허번호', textOf(raw.doctor_number)],
      ['전문의 자격번호', textOf(raw.specialist_number)],
    ],
  }
}

/** Omits collected lines, which have a negative quantity. Sensors can have a claim of their own. */
export function orderContent(lines: StoredLine[], claims: DiabetesClaim[]): OrderContent {
  // The check for length matters: spreading a missing first claim would still produce an object,
  // and an order without claims would seem to have one.
  const claim = claims.length > 0 && { ...claims[0], continuous_glucose: claims.some(isSensorClaim) }
  return {
    items: lines.map(toItem).filter(({ quantity }) => quantity > 0),
    claim: claim ? claimOf(claim) : null,
  }
}

export const loadableItems = ({ items }: OrderContent): PreviewItem[] =>
  items.filter(({ loadable }) => loadable)

export interface PreviewOption {
  key: keyof PreviousOrderParts
  title: string
  description: string
  enabled: boolean
}

/** The three parts that can be copied from an earlier order. */
export function optionsOf(content: OrderContent): PreviewOption[] {
  const count = loadableItems(content).length
  const { claim } = content
  // The rows are undefined when there is no claim, hence the default. The claim is tested first,
  // so a missing claim reads differently from an empty one.
  const filled = (rows: LabelledValue[] = []) => {
    const values = rows.filter(([, value]) => value).length
    return !claim ? '청구 정보 없음' : values ? `${values}개 값` : '입력된 값 없음'
  }
  // Items need at least one loadable line. The other two parts need only a claim, even one without
  // entered values.
  return [
    {
      key: 'items',
      title: `품목 ${count}건`,
      description: count ? '지난 수량 · 그 주문서의 단가' : '불러올 수 있는 품목 없음',
      enabled: count > 0,
    },
    { key: 'calc', title: '처방 조건', description: filled(claim?.calcRows), enabled: claim !== null },
    { key: 'doctor', title: '의사 정보', description: filled(claim?.doctorRows), enabled: claim !== null },
  ]
}

const DAY_MS = 86_400_000

/** Both days are "YYYY-MM-DD". Empty for an invalid day. */
export function howLongAgo(day: string, today: string): string {
  // Days without a time are parsed as UTC midnight, so the difference is not shifted by the local
  // time zone. An invalid day gives NaN, which has to be caught before the comparisons.
  const days = Math.round((Date.parse(today) - Date.parse(day)) / DAY_MS)
  if (Number.isNaN(days)) return ''
  if (days <= 0) return '오늘'
  if (days < 30) return `${days}일 전`
  // Months have 30 days and years 365, both rounded down: 59 days are 1 month, 364 days are 12
  // months.
  return days < 365 ? `${Math.floor(days / 30)}개월 전` : `${Math.floor(days / 365)}년 전`
}

/**
 * An empty status counts as not claimed. Otherwise any status containing '완료' is green, and the
 * rest are blue.
 */
export function claimTone(status: string): 'slate' | 'green' | 'blue' {
  if (!status || status === '미청구') return 'slate'
  return status.includes('완료') ? 'green' : 'blue'
}
