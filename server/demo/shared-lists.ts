import { OPERATOR, type Scope } from '../engine'

const institutionTypes: [string, string][] = [
  ['01', '노인요양시설'],
  ['02', '노인요양공동생활가정'],
  ['03', '방문요양'],
  ['04', '방문목욕'],
  ['05', '방문간호'],
  ['06', '주야간보호'],
  ['07', '단기보호'],
  ['08', '복지용구'],
  ['09', '장기요양기관'],
  ['10', '병원'],
  ['11', '보건소'],
  ['12', '건설현장'],
  ['13', '기타'],
]

const institutions: [string, string, string, string][] = [
  ['01', '가온노인요양원', '서울특별시 강서구 가온대로 11', '0200001101'],
  ['06', '푸른숲주간보호센터', '경기도 수원시 팔달구 푸른숲길 8', '0310000608'],
  ['08', '든든복지용구', '대전광역시 서구 든든로 21', '0420000821'],
  ['10', '새솔호흡기내과의원', '인천광역시 남동구 새솔로 5', '0320001005'],
]

const branches: [string, string, string, string][] = [
  ['서울', '가온지사', '서울특별시 강서구 가온대로 90', '0200009001'],
  ['경기', '한빛지사', '경기도 수원시 팔달구 한빛로 90', '0310009002'],
  ['대전', '새롬지사', '대전광역시 서구 새롬길 90', '0420009003'],
]

const colors = ['블랙', '화이트', '그레이', '블루', '레드', '베이지']

/** What all companies see: the operator's institutions and their types, the insurer's offices, colours, a first notice. */
export function addSharedLists(as: (company: number) => Scope): void {
  const { allRecords } = as(OPERATOR)
  for (const [type_code, type_name] of institutionTypes) {
    allRecords.add('institution_types', { type_code, type_name, companykey: OPERATOR })
  }
  institutions.forEach(([company_type, company_name, address, tel], index) => {
    const company_id = `3${company_type}0000${index + 1}`
    allRecords.add('institutions', {
      company_id,
      company_type,
      company_name,
      address,
      tel,
      companykey: OPERATOR,
    })
  })
  allRecords.add('institution_refreshes', { type: '00' })
  for (const [area, name, address, fax] of branches)
    allRecords.add('insurer_branches', { area, name, address, fax })
  for (const name of colors) allRecords.add('colors', { name })
  allRecords.add('announcements', {
    type: 'info',
    title: '시연용 서버입니다',
    content:
      '이 서버의 회사, 고객, 번호는 모두 지어낸 것입니다.\n문자, 팩스, 세금계산서는 실제로 보내지 않습니다.',
    writer: '운영팀',
  })
}
