/*
 * Gives a company its partner institutions, built from a fixed list of types and names with
 * invented addresses, numbers and heads. The position in the list decides which of them lack a fax
 * number, have a stored business licence or are favourites. The operator gets nothing new and only
 * reads back the names it already has.
 */
import { OPERATOR } from '../engine'
import type { Company } from './company'
import { inventAddress, inventName } from './people'

const names: [type: string, name: string][] = [
  ['01', '한솔요양원'],
  ['01', '은빛마루요양원'],
  ['01', '늘푸른노인요양센터'],
  ['02', '다정한집 노인공동생활가정'],
  ['03', '손길방문요양센터'],
  ['03', '나눔재가복지센터'],
  ['03', '가까이방문요양'],
  ['04', '맑은물방문목욕'],
  ['05', '온누리방문간호센터'],
  ['06', '햇살주야간보호센터'],
  ['06', '어울림데이케어'],
  ['08', '편한걸음복지용구'],
  ['10', '새솔재활의학과의원'],
  ['10', '한마음요양병원'],
  ['10', '가온내과의원'],
  ['11', '팔달구보건지소'],
  ['13', '아주 긴 이름을 가진 사회복지법인 함께걷는사람들 부설 노인통합돌봄지원센터'],
]

/** Adds partner institutions, some of them favourites, and returns their names. */
export function addInstitutions({ scope, random }: Company): string[] {
  const { allRecords, records, files, company } = scope
  // The operator's institutions exist already, and all companies see them.
  if (company === OPERATOR) {
    return allRecords.list('institutions', { companykey: OPERATOR }).map(({ company_name }) => company_name)
  }
  for (const [index, [company_type, company_name]] of names.entries()) {
    const { address } = inventAddress(random)
    // Company and position make the number unique as long as the list has fewer than 100 names:
    // company 43 and position 2 give 4302, padded to 04302.
    const number = String(company * 100 + index).padStart(5, '0')
    const { num } = allRecords.add('institutions', {
      company_type,
      company_name,
      address,
      companykey: company,
      company_id: `4${company_type}${number}`,
      email: `office${number}@example.com`,
      tel: `03100${random.digits(5)}`,
      fax: index % 4 ? `03100${random.digits(5)}` : '',
      company_ceo_name: inventName(random),
      company_number: `00000${number}`,
      industry: '사회복지 서비스',
    })
    // The licence repeats the name, address and number of the record, so the drawn paper agrees
    // with what the screens show.
    if (index % 2 === 0) {
      const firm = {
        name: company_name,
        ceo_name: '대표자',
        bnum: `00000${number}`,
        address,
        industry: '사회복지',
      }
      const sketch = { paper: 'licence', facts: { title: '사업자등록증', firm }, isPicture: true }
      files.store({ name: '사업자등록증.png', sketch }, { kind: 'business license', owner: num })
    }
    if (index % 3 === 0) records.add('institution_favorites', { institution: num })
  }
  // The names come back in the order of the list, whatever was stored for each.
  return names.map(([, name]) => name)
}
