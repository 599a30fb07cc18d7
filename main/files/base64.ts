/** Accepts base64 with or without a prefix such as "data:application/pdf;base64,". */
export function decodeBase64(text: unknown) {
  const base64 = String(text ?? '')
  return Buffer.from(base64.slice(base64.indexOf(',') + 1), 'base64')
}
