/** A step of a sale return or repair. */
export interface RequestStep {
  /**
   * Counts from 0 and equals the step's position in its table.
   */
  value: number
  label: string
  desc: string
}
/**
 * Values come from the order of the names, so inserting a step renumbers all later ones.
 */
const steps = (...names: [label: string, desc: string][]): RequestStep[] =>
  names.map(([label, desc], value) => ({ value, label, desc }))

export const RETURN_ORDER_STEPS = steps(
  ['접수', '반품 요청 접수'],
  ['승인', '반품 승인 완료'],
  ['회수', '상품 회수 진행'],
  ['검수', '상품 검수 중'],
  ['환불/교환', '처리 완료'],
)
export const AS_ORDER_STEPS = steps(
  ['접수', 'A/S 요청 접수'],
  ['승인', 'A/S 승인 완료'],
  ['수리중', '수리 작업 진행'],
  ['검수', '수리 완료 검수'],
  ['완료', 'A/S 처리 완료'],
)

/**
 * Unlike the two state labels below, an unknown value is shown as unknown here, not as the first
 * step.
 */
export const stepLabelOf = (table: readonly RequestStep[], value: number): string =>
  table.find((step) => step.value === value)?.label ?? '알 수 없음'

/** Reasons for a return. 2 is unused. */
export const RETURN_TYPES = [
  { value: '0', label: '다른 물건' },
  { value: '1', label: '파손' },
  { value: '3', label: '불량' },
  { value: '4', label: '단순 변심' },
]

/** Without a known step, the first one applies. */
const labelIn = (table: readonly RequestStep[]) => (step: number | undefined) =>
  (table[step ?? 0] ?? table[0]).label
export const returnStateLabel = labelIn(RETURN_ORDER_STEPS)
export const asStateLabel = labelIn(AS_ORDER_STEPS)
/**
 * Compared as text, since the values are strings; undefined and 2 match nothing and give "기타".
 */
export const returnTypeLabel = (type: number | undefined): string =>
  RETURN_TYPES.find(({ value }) => value === String(type))?.label ?? '기타'
