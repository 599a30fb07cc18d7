/** Banks of payee accounts, with the short names printed on documents. */
export const BANK_NAMES = [
  ...['농협', '국민', '신한', '하나', '우리', '기업', '산업', '새마을금고', '씨티', '수협'],
  ...['신협', '우체국', '광주', '전북', '대구', '부산', '경남', '제주', '케이뱅크', '카카오뱅크'],
]

/**
 * Aliases are written without spaces because they are compared with names whose spaces were
 * removed.
 */
const ALIASES: Record<string, string[]> = {
  농협: ['NH농협', '농협중앙회', '단위농협'],
  국민: ['KB국민'],
  기업: ['IBK기업'],
  산업: ['KDB산업'],
  새마을금고: ['MG새마을금고', '새마을'],
  씨티: ['한국씨티'],
  수협: ['수협중앙회'],
  신협: ['신협중앙회'],
  우체국: ['우체국예금'],
  대구: ['iM뱅크', '아이엠뱅크'],
  부산: ['BNK부산'],
  경남: ['BNK경남'],
  케이뱅크: ['케이'],
  카카오뱅크: ['카카오'],
}

/** "KB국민은행" → "국민". Unknown names stay unchanged. */
export function normalizeBankName(stored?: string | null): string {
  const name = (stored ?? '').trim()
  const joined = name.replace(/\s/g, '')
  // "KB국민은행" is also tried as "KB국민", which is an alias of "국민".
  const names = [joined, joined.replace(/은행$/, '')]
  const known = names.find((one) => BANK_NAMES.includes(one))
  const meant = names.flatMap((one) => BANK_NAMES.find((bank) => ALIASES[bank]?.includes(one)) ?? [])
  // A listed name wins over an alias. An unknown name is only trimmed: " 토스 뱅크 " keeps its inner
  // space.
  return known ?? meant[0] ?? name
}
