import type { PartnerInstitution } from '@bridge/server'
import { HEAD_OFFICE_COMPANY_KEY, isCompany } from '@/core'

export const ALL_TYPES = '00'
/** The kinds that all companies have. A company can add its own. */
export const INSTITUTION_TYPES = [
  { value: ALL_TYPES, label: '전체' },
  { value: '13', label: '기타' },
  { value: '12', label: '건설현장' },
  { value: '11', label: '보건소' },
  { value: '10', label: '병원' },
  { value: '09', label: '장기요양기관' },
  { value: '08', label: '복지용구' },
  { value: '07', label: '단기보호' },
  { value: '06', label: '주야간보호' },
  { value: '05', label: '방문간호' },
  { value: '04', label: '방문목욕' },
  { value: '03', label: '방문요양' },
  { value: '02', label: '노인요양공동생활가정' },
  { value: '01', label: '노인요양시설' },
]

export const ALL_AREAS = '000'
export const AREAS = [
  ...['전체', '서울', '부산', '대구', '인천', '광주', '대전', '울산', '세종'],
  ...['경기', '강원', '충북', '충남', '전북', '전남', '경북', '경남', '제주'],
].map((label, index) => ({ value: String(index).padStart(3, '0'), label }))

type Owned = Pick<PartnerInstitution, 'companykey'>
const isShared = ({ companykey }: Owned) => !companykey || Number(companykey) === HEAD_OFFICE_COMPANY_KEY

/** Institutions of the head office or without a company are shared. A company sees these and its own. */
export const isVisible = (institution: Owned): boolean =>
  isShared(institution) || isCompany(Number(institution.companykey))

/** Only the head office may delete shared institutions. */
export const isLocked = (institution: Owned): boolean =>
  isShared(institution) && !isCompany(HEAD_OFFICE_COMPANY_KEY)

/** The label of a chosen type or area. Undefined for "all". */
export const conditionName = (options: readonly { value: string; label: string }[], chosen: string) =>
  Number(chosen) ? (options.find(({ value }) => value === chosen)?.label ?? chosen) : undefined

interface Conditions {
  search: string
  favorites?: boolean
  type?: string
  area?: string
}

/** The search and filters as text, for the message that nothing was found. Null if no filter is set. */
export function appliedConditions({ search, favorites, type, area }: Conditions): string | null {
  if (!favorites && !type && !area) return null
  return [
    search && `검색어: "${search}"`,
    favorites && '즐겨찾기',
    type && `타입: ${type}`,
    area && `지역: ${area}`,
  ]
    .filter(Boolean)
    .join(', ')
}
