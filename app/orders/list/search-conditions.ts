/*
 * Turns the form of the detailed search into search parameters, and these into chips and query
 * parameters. `toSearchParams` tidies the input once. Chips and query then go through the same
 * keys with the same test for a set value, so a condition that is sent also has a chip. The dates
 * travel in the same object but get neither a chip nor a place in `conditionQuery`, although they
 * do count as a condition in `hasCondition`.
 */
import { DELIVERY_METHODS, DELIVERY_STATES, deliveryMethodLabel, deliveryStatusLabel } from '@/core'
import { ORDER_KIND_LABELS, type OrderKind } from '../shared/order-kind'

/** The conditions of the detailed search, in the order of their chips. */
const titles = {
  delivery_status: '배송상태',
  delivery_method: '배송방법',
  orderType: '구분',
  name3: '품목명',
  centerName: '거래처',
  manager: '담당자',
  phone1: '연락처',
  bcode: '바코드',
} as const

export type ConditionKey = keyof typeof titles
/**
 * The key order of `titles` carries over to the chips and the query parameters.
 */
const CONDITION_KEYS = Object.keys(titles) as ConditionKey[]

/** Several codes or names of one condition are separated by commas. */
export type SearchParams = Partial<Record<ConditionKey | 'sdate' | 'edate', string>>

/**
 * The text '0' means no choice, just like an empty or missing value.
 */
const isSet = (value: string | undefined): value is string => !!value && value !== '0'

const labelOf: Partial<Record<ConditionKey, (value: string) => string>> = {
  delivery_status: deliveryStatusLabel,
  delivery_method: deliveryMethodLabel,
  // An unknown kind gives an empty label, and `conditionText` then shows the raw value instead.
  orderType: (value) => ORDER_KIND_LABELS[value as OrderKind] ?? '',
}

/**
 * The name3 value 휠체어 has no label function and becomes "품목명: 휠체어".
 */
const conditionText = (key: ConditionKey, value: string): string =>
  `${titles[key]}: ${labelOf[key]?.(value) || value}`

/** The applied conditions. */
export const conditionChips = (params: SearchParams): { key: ConditionKey; label: string }[] =>
  CONDITION_KEYS.flatMap((key) => {
    const value = params[key]
    return isSet(value) ? [{ key, label: conditionText(key, value) }] : []
  })

/** Whether the user searched, so that an empty result needs a message. */
export const hasCondition = (params: SearchParams): boolean => Object.values(params).some(isSet)

/** "  휠체어 , , 침대" becomes "휠체어,침대". */
const tidyList = (value = ''): string =>
  value
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)
    .join(',')

/** The entered conditions. The default dates make even an empty form a search. */
export const toSearchParams = (form: SearchParams): SearchParams => ({
  ...Object.fromEntries(CONDITION_KEYS.map((key) => [key, tidyList(form[key])])),
  sdate: form.sdate || '19990101',
  edate: form.edate || '20990101',
})

/** The conditions as query parameters. */
export const conditionQuery = (params: SearchParams): Record<string, string> =>
  Object.fromEntries(
    CONDITION_KEYS.flatMap((key) => {
      const value = params[key]
      // The server knows `bcode` as `barcode`. Returning an empty array drops a condition that is
      // not set.
      return isSet(value) ? [[key === 'bcode' ? 'barcode' : key, value.trim()]] : []
    }),
  )

/**
 * Codes become strings because all search parameters are strings.
 */
const choices = (list: readonly { code: number; label: string }[]) =>
  list.map(({ code, label }) => ({ value: String(code), label }))
const CANCELED = 6
/**
 * Its empty value is not a set condition, so choosing it removes the restriction.
 */
const all = { value: '', label: '전체' }
const kinds: OrderKind[] = ['normal', 'rental', 'oxygen', 'diabetes', 'assistance']

/**
 * The fields below have either `options` to choose from or a `placeholder` for free text.
 */
interface ConditionField {
  key: ConditionKey
  label: string
  options?: { value: string; label: string }[]
  placeholder?: string
}

/** The fields of the detailed search. */
export const CONDITION_FIELDS: ConditionField[] = [
  {
    key: 'delivery_status',
    label: titles.delivery_status,
    options: [all, ...choices(DELIVERY_STATES.filter(({ code }) => code !== CANCELED))],
  },
  {
    key: 'delivery_method',
    label: titles.delivery_method,
    options: [all, ...choices(DELIVERY_METHODS)],
  },
  {
    key: 'orderType',
    label: titles.orderType,
    options: [all, ...kinds.map((value) => ({ value, label: ORDER_KIND_LABELS[value] }))],
  },
  { key: 'name3', label: titles.name3, placeholder: '품목명을 입력하세요' },
  { key: 'centerName', label: titles.centerName, placeholder: '거래처를 입력하세요' },
  { key: 'manager', label: titles.manager, placeholder: '담당자명을 입력하세요' },
  { key: 'phone1', label: titles.phone1, placeholder: '연락처를 입력하세요' },
  { key: 'bcode', label: titles.bcode, placeholder: '바코드를 입력하세요' },
]
