import type { PartnerInstitution } from '@bridge/server'
import type { PickedInstitution } from '../picked'

export const ALL_TYPES = '00'
export const INSTITUTION_TYPES = [
  { value: ALL_TYPES, label: '전체' },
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

export const institutionKey = ({ company_name, company_id }: PartnerInstitution): string =>
  `${company_name}_${company_id}`

export const toPickedInstitution = (institution: PartnerInstitution): PickedInstitution => ({
  company: institution.company_name,
  address2: institution.address ?? '',
  phone2: (institution.tel ?? '').replaceAll('-', ''),
})

const labelOf = (options: { value: string; label: string }[], value: string) =>
  options.find((option) => option.value === value)?.label

/** What was asked for, when nothing was found under a type or an area; null when neither is chosen. */
export function appliedConditions(search: string, type: string, area: string): string | null {
  if (type === ALL_TYPES && area === ALL_AREAS) return null
  return [
    search && `검색어: "${search}"`,
    type !== ALL_TYPES && `타입: ${labelOf(INSTITUTION_TYPES, type)}`,
    area !== ALL_AREAS && `지역: ${labelOf(AREAS, area)}`,
  ]
    .filter(Boolean)
    .join(', ')
}
