/** Labels and colours of the server's status codes, for all pages. */
const deliveryMethods = ['내방', '택배', '물류 (기관배송)', '소독업체', '공급업체']
/**
 * Object.entries lists integer-like keys in ascending order, so DELIVERY_STATES runs from 1 to 6
 * however these lines are arranged.
 */
const deliveryStates: Record<string, [label: string, color: string]> = {
  1: ['배송완료', '#27ae60'],
  2: ['배송대기', '#000000'],
  3: ['회수중', '#FF9800'],
  4: ['회수완료', '#c0392b'],
  5: ['배송중', '#f39c12'],
  6: ['취소', '#991b1b'],
}
const rentalStates: Record<string, [label: string, color: string]> = {
  0: ['대여중', '#27ae60'],
  1: ['회수', '#f39c12'],
  2: ['중지', '#c0392b'],
  3: ['취소', '#991b1b'],
}
/**
 * The position is the code: 0 is 전체, 3 is 출고.
 */
const orderStates = ['전체', '미확정', '확정', '출고']

type Code = number | string | null | undefined

/** Code and label pairs, in the order in which lists offer them. */
export const DELIVERY_METHODS = [1, 3, 2, 4, 5].map((code) => ({ code, label: deliveryMethods[code - 1] }))
export const DELIVERY_STATES = Object.entries(deliveryStates).map(([code, [label]]) => ({
  code: Number(code),
  label,
}))

/**
 * Own keys only: a code such as "constructor" would otherwise find an inherited member. Null
 * becomes the key "null" and gives undefined.
 */
const at = <T>(table: Record<string, T>, code: Code): T | undefined =>
  Object.hasOwn(table, String(code)) ? table[String(code)] : undefined

/**
 * Codes start at 1 and positions at 0. Null counts as 0, looks up position -1 and ends as "".
 */
export const deliveryMethodLabel = (code: Code): string => deliveryMethods[Number(code) - 1] ?? ''
export const deliveryStatusLabel = (code: Code): string => at(deliveryStates, code)?.[0] ?? ''
export const deliveryStatusStyle = (code: Code): { color?: string } => {
  const color = at(deliveryStates, code)?.[1]
  return color ? { color } : {}
}
export const rentalStatusLabel = (code: Code): string => at(rentalStates, code)?.[0] ?? ''
/**
 * Returns CSS text with grey for an unknown code, whereas deliveryStatusStyle returns an object
 * that is then empty.
 */
export const rentalStatusStyle = (code: Code): string => `color: ${at(rentalStates, code)?.[1] ?? '#666666'}`
/**
 * Number(null) and Number('') are both 0, so without this check a missing code would be labelled
 * 전체.
 */
export const orderStatusLabel = (code: Code): string =>
  code === null || code === undefined || code === '' ? '' : (orderStates[Number(code)] ?? '')
