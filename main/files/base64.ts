/** The bytes of a base64 text, with or without the head of a data address ("data:application/pdf;base64,") before it. */
export function decodeBase64(text: unknown) {
  const base64 = String(text ?? '')
  return Buffer.from(base64.slice(base64.indexOf(',') + 1), 'base64')
}
