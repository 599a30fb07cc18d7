import { careNumber } from '@bridge/imports/numbers'
import { digitsOf } from './digits'

type Text = string | null | undefined

/** Without blanks and hyphens; a complete number has 13 digits. */
export const compactResidentNumber = (value: Text): string => (value ?? '').replace(/[\s-]/g, '')

/**
 * The customer's 13-digit resident number, or "". Users edit `number`, which may hold a care number instead. `resident`
 * may be older.
 */
export const residentNumberOf = (order: { number?: Text; resident?: Text } | null | undefined): string =>
  [order?.number, order?.resident].map(digitsOf).find(({ length }) => length === 13) ?? ''

/** The century by the 7th digit. */
const RESIDENT_NUMBER_CENTURIES = [1800, 1900, 1900, 2000, 2000, 1900, 1900, 2000, 2000, 1800]

/** "1950.03.07"; "" for an invalid date and for a care number, which contains no birthday. */
export function birthDateFromResidentNumber(value: Text, thisYear = new Date().getFullYear()): string {
  const digits = digitsOf(value)
  if (digits.length < 6 || careNumber(value)) return ''
  const [year, month, day] = [0, 2, 4].map((at) => Number(digits.slice(at, at + 2)))
  const century =
    digits.length > 6 ? RESIDENT_NUMBER_CENTURIES[Number(digits[6])] : year > thisYear % 100 ? 1900 : 2000
  const date = new Date(Date.UTC(century + year, month - 1, day))
  if (date.getUTCMonth() !== month - 1 || date.getUTCDate() !== day) return ''
  return `${century + year}.${digits.slice(2, 4)}.${digits.slice(4, 6)}`
}

const PROVINCE_SHORT_NAMES: Record<string, string> = {
  서울특별시: '서울',
  부산광역시: '부산',
  대구광역시: '대구',
  인천광역시: '인천',
  광주광역시: '광주',
  대전광역시: '대전',
  울산광역시: '울산',
  세종특별자치시: '세종',
  경기도: '경기',
  강원도: '강원',
  강원특별자치도: '강원',
  충청북도: '충북',
  충청남도: '충남',
  전라북도: '전북',
  전북특별자치도: '전북',
  전라남도: '전남',
  경상북도: '경북',
  경상남도: '경남',
  제주특별자치도: '제주',
}
const SHORT_ADDRESS_MAX_WORDS = 4

/** "서울 강남구 테헤란로": up to the neighbourhood or street. */
export function shortAddress(address: Text): string {
  const taken: string[] = []
  for (const word of (address ?? '').replace(/\([^)]*\)/g, ' ').split(/\s+/)) {
    if (!word) continue
    if (/^\d/.test(word)) break
    taken.push(word)
    if (taken.length === SHORT_ADDRESS_MAX_WORDS || (taken.length > 1 && /[동읍면리가로길]$/.test(word)))
      break
  }
  const [province = '', ...rest] = taken
  return [PROVINCE_SHORT_NAMES[province] ?? province, ...rest].join(' ')
}

export const joinAddress = (...parts: Text[]): string =>
  parts
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(' ')
