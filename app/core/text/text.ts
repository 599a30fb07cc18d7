/** Trimmed; "" for null and undefined. */
export const textOf = (value: unknown): string => String(value ?? '').trim()

/** For comparing names: "덱스콤 G6" → "덱스콤g6". */
export const searchText = (text: unknown): string => textOf(text).replace(/\s/g, '').toLowerCase()

/** "orderId" → "order_id" */
export const inSnakeCase = (name: string): string =>
  name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
