/** The bytes of a base64 data address ("data:application/pdf;base64,..."). */
export function decodeDataAddress(address: unknown) {
  const text = String(address ?? '')
  const comma = text.indexOf(',')
  if (!text.startsWith('data:') || comma < 0) throw new Error('파일 데이터가 올바르지 않습니다.')
  return Buffer.from(text.slice(comma + 1), 'base64')
}
