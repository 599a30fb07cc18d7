/*
 * Describes the rental lists and turns their filters into the query for the server. `RENTAL_LISTS`
 * holds the titles, tones and columns of each kind, built from shared column sets. A date range is
 * first completed by `wholeRange`, or widened by `extensionRange` for the bulk extension, and then
 * goes into `rentalQuery` with search, page, sorting and state. Nothing here keeps state: the
 * current day is passed in by the caller.
 */
import type { RentalListRow, RentalQuery } from '@bridge/server'
import { rentalStatusLabel, deliveryStatusLabel } from '@/core'
import { monthEnd, monthStart } from '@/core/text/days'
import type { DateSpan } from '@/core/text/date-text'
import { tones, type Tone } from '@/shell/theme'
import type { Column, ListQuery } from '@/shell/ui'

export type RentalKind = 'basic' | 'oxygen' | 'assistance' | 'diabetes'

interface RentalList {
  kind: RentalKind
  title: string
  tone: Tone
  columns: Column<RentalListRow>[]
  /** Rented by the month: the list has a state filter and a bulk extension. */
  isByMonth?: boolean
  /** Name in the dialogs of the bulk extension. */
  label: string
}

/** "침대,매트,난간" → "침대 외 2개" */
export function formatProductName(names: string | null | undefined): string {
  // Splitting an empty text gives one empty part, so `first` is always a string and a missing name
  // is shown as ''.
  const [first, ...more] = (names ?? '').split(',')
  return more.length ? `${first} 외 ${more.length}개` : first
}

const customerColumns: Column<RentalListRow>[] = [
  { key: 'name', label: '성함', type: 'name', blur: true },
  {
    key: 'product_name',
    label: '품목명',
    format: (names) => formatProductName(names),
  },
  { key: 'manager', label: '담당자', type: 'name', width: '76px', blur: true },
]
/**
 * Labels of more than six characters get a fixed width: "당뇨처방시작일" has seven and gets 122px,
 * "대여시작일" has five and gets none. `more` is spread last and can override any of it.
 */
const day = (key: keyof RentalListRow, label: string, more?: Partial<Column>): Column<RentalListRow> => ({
  key,
  label,
  type: 'date',
  width: label.length > 6 ? '122px' : undefined,
  ...more,
})
/**
 * The name column is copied before it becomes sortable, because the lists that are not monthly
 * share the same object.
 */
const monthlyColumns: Column<RentalListRow>[] = [
  { ...customerColumns[0], sort: true },
  ...customerColumns.slice(1),
  day('rental_start', '대여시작일', { sort: true }),
  day('rental_end', '대여종료일', { sort: true }),
  { key: 'rental_status', label: '대여상태', type: 'status', width: '80px', value: rentalState },
  { key: 'delivery_status', label: '배송상태', type: 'status', width: '88px', value: deliveryState },
]
/**
 * This and `deliveryState` must stay function declarations: `monthlyColumns` refers to them before
 * this point is reached.
 */
function rentalState({ rental_status }: RentalListRow) {
  return rentalStatusLabel(rental_status)
}
function deliveryState({ delivery_status }: RentalListRow) {
  return deliveryStatusLabel(delivery_status) || '-'
}

/**
 * `useRentalPage` creates one list state for each entry and casts the result to a record of all
 * kinds. The compiler would not notice a kind that is missing here.
 */
export const RENTAL_LISTS: readonly RentalList[] = [
  {
    kind: 'basic',
    title: '일반 대여',
    label: '일반 대여',
    tone: tones.orderKind.대여,
    columns: monthlyColumns,
    isByMonth: true,
  },
  {
    kind: 'oxygen',
    title: '산소발생기 청구',
    label: '산소발생기',
    tone: tones.orderKind.산소,
    columns: monthlyColumns,
    isByMonth: true,
  },
  {
    kind: 'assistance',
    title: '보장구 청구',
    label: '보장구',
    tone: tones.orderKind.보장구,
    columns: [...customerColumns, day('rental_start', '청구일')],
  },
  {
    kind: 'diabetes',
    title: '당뇨소모성재료 청구',
    label: '당뇨소모성재료',
    tone: tones.orderKind.당뇨,
    columns: [
      ...customerColumns,
      day('diabetes_start', '당뇨처방시작일'),
      day('diabetes_end', '당뇨처방종료일'),
    ],
  },
]

/** Filters by the state of the rental or of its delivery. */
export const STATES = [
  { value: '', label: '전체' },
  { value: 'rental_0', label: '대여중' },
  { value: 'rental_2', label: '대여중지' },
  { value: 'delivery_3', label: '회수중' },
  { value: 'delivery_4', label: '회수완료' },
]

/**
 * Sent along with the kind as `rental_type`. The undefined of diabetes is left out when the query
 * is turned into JSON.
 */
const RENTAL_TYPES = { basic: '', oxygen: 'o', assistance: 'a', diabetes: undefined }

/** A missing date becomes the first or last day of the other date's month. */
export const wholeRange = ({ start, end }: DateSpan, today: string): DateSpan => ({
  start: start || monthStart(end || today),
  end: end || monthEnd(start || today),
})

/** A range that includes today is extended to last month, whose rentals may still wait for their extension. */
export function extensionRange(range: DateSpan, today: string): DateSpan {
  const { start, end } = wholeRange(range, today)
  // Days compare as text. On 2026-03-10 the range of March starts at 2026-02-01, while a start of
  // 2026-01-15 is already earlier and stays. A range that is over or has not begun keeps its
  // start.
  const isCurrent = start <= today && today <= end
  return { start: isCurrent ? [start, monthStart(today, -1)].sort()[0] : start, end }
}

export function rentalQuery(
  kind: RentalKind,
  { search, page, size, sort, state }: ListQuery & { state: string },
  range: DateSpan,
): Omit<RentalQuery, 'companykey' | 'skipCount'> {
  // The part before the underscore names the field and the rest is its code: 'rental_2' gives
  // `rental_status` 2 and `delivery_status` null. 'rental_0' gives the number 0, which is a real
  // filter and must not be confused with null. The empty state leaves both null.
  const [of, code] = state.split('_')
  const codeOf = (name: string) => (of === name ? Number(code) : null)
  return {
    type: kind,
    rental_type: RENTAL_TYPES[kind],
    rentalSearch: search,
    startDate: range.start,
    endDate: range.end,
    page,
    contentsSize: size,
    rental_status: codeOf('rental'),
    delivery_status: codeOf('delivery'),
    payment_type: null,
    sort_key: sort?.key ?? null,
    sort_dir: sort?.dir ?? null,
  }
}
