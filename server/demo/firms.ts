/*
 * Creates the companies and accounts on which the rest of the demo data builds. The list of firms
 * becomes company, feature and staff rows, each firm through the scope that the caller's function
 * gives for its number, followed by one superadmin account from the operator's scope. A second
 * function adds three small companies without staff and links companies to the one of the given
 * scope through share records. It has to run after the first, because one of the shares names a
 * company that the first creates.
 */
import { hashPassword, OPERATOR, type Row, type Scope } from '../engine'

/** Company keys of the two ordinary demo companies. The app offers virtual accounts only to companies 32 and 43. */
export const HANBIT = 43
export const SAEROM = 2

/** All demo accounts have the same password, which is in the README. */
const DEMO_PASSWORD = 'corvanta'

/**
 * A staff entry is sign-in name, name, department, role and phone. The first entry of a firm also
 * supplies the phone and e-mail of its head, so the list must not be empty.
 */
const firms: (Row & {
  num: number
  features: string[]
  staff: [string, string, string, string, string][]
})[] = [
  {
    num: OPERATOR,
    name: '코르반타 본사',
    ceo_name: '윤서준',
    bnum: '1208800329',
    cnum: '31200032',
    phone: '0215880032',
    address: '서울특별시 강서구 가온대로 32',
    features: ['diabetes', 'assistive', 'virtual_account'],
    staff: [['operator', '윤서준', '대표', 'admin', '01000320001']],
  },
  {
    num: HANBIT,
    name: '한빛메디케어',
    ceo_name: '한지우',
    bnum: '2148700115',
    cnum: '31200115',
    phone: '0315550115',
    address: '경기도 수원시 팔달구 한빛로 15',
    certificate_id: '한빛메디케어',
    certificate_pw: 'demo-only',
    features: ['diabetes', 'assistive', 'virtual_account'],
    staff: [
      ['admin', '한지우', '대표', 'admin', '01000010001'],
      ['staff', '박도윤', '사원', 'user', '01000010002'],
      ['harin', '정하린', '팀장', 'user', '01000010004'],
      ['eunho', '최은호', '사원', 'user', '01000010005'],
      ['test', '체험 계정', '영업', 'user', '01000010003'],
    ],
  },
  {
    num: SAEROM,
    name: '새롬의료기',
    ceo_name: '오세린',
    bnum: '3058600226',
    cnum: '31200226',
    phone: '0425550226',
    address: '대전광역시 서구 새롬길 22',
    features: ['diabetes'],
    staff: [
      ['admin2', '오세린', '대표', 'admin', '01000020001'],
      ['staff2', '강태오', '사원', 'user', '01000020002'],
    ],
  },
  {
    num: 3,
    name: '다온침대',
    ceo_name: '문가람',
    bnum: '4018500337',
    cnum: '31200337',
    phone: '0325550337',
    address: '인천광역시 남동구 다온로 33',
    features: [],
    staff: [['maker', '문가람', '대표', 'manufacturer', '01000030001']],
  },
  {
    num: 4,
    name: '한들의료기',
    ceo_name: '배한들',
    bnum: '5148600448',
    cnum: '31200448',
    phone: '0535550448',
    address: '대구광역시 수성구 한들로 44',
    features: [],
    staff: [['handeul', '배한들', '대표', 'manufacturer', '01000040001']],
  },
]

/** Adds the companies with accounts for every role, which the README lists. */
export function addFirms(as: (company: number) => Scope): void {
  // Hashed once, so all accounts added below store the same hash.
  const password = hashPassword(DEMO_PASSWORD)
  // Features and staff go to tables of their own; without them, the rest of the firm can be spread
  // into the company row as it is.
  for (const { features, staff, ...firm } of firms) {
    const { records, allRecords } = as(firm.num)
    // The firm is spread last, so its own values win over the general ones. The fax is the phone
    // number with its last digit replaced by 9: one that ends in 0115 gives 0119.
    allRecords.add('companies', {
      type: '의료기기',
      industry: '도소매',
      company_email: `office${firm.num}@example.com`,
      fax: firm.phone.replace(/.$/, '9'),
      ceo_phone: staff[0][4],
      ceo_email: `${staff[0][0]}@example.com`,
      known_names: [firm.name],
      ...firm,
    })
    for (const feature of features) allRecords.add('company_features', { company: firm.num, feature })
    for (const [userId, name, department, role, phone] of staff) {
      // The first three digits of the phone number become 000, so the account number keeps its 11
      // digits and differs between staff as the phones do.
      const bank = { bank_name: '농협은행', bank_number: `000${phone.slice(3)}`, bank_username: name }
      const email = `${userId}@example.com`
      records.add('staff', { userId, name, department, role, phone, email, ...bank, password })
    }
  }
  const { allRecords } = as(OPERATOR)
  allRecords.add('staff', {
    userId: 'super',
    name: '총괄 관리자',
    role: 'superadmin',
    phone: '01000000000',
    password,
  })
}

const sharingCompanies: [name: string, ceo: string, bnum: string, town: string][] = [
  ['가온의료기', '서지안', '1108600448', '서울특별시 관악구 샘터로 4'],
  ['늘봄메디칼', '남도윤', '3128700559', '충청남도 천안시 서북구 늘봄로 55'],
  ['하늘산소케어', '유채원', '2218800660', '강원특별자치도 춘천시 하늘채로 6'],
]

/** Adds companies that share data with the main one, have asked to, have been asked, or have refused. */
export function addSharingCompanies({ allRecords, company }: Scope): void {
  // The position in the list decides the part a company plays: the first asks, the second is
  // asked, the third refuses. Reordering the list swaps these parts.
  const [asks, isAsked, refuses] = sharingCompanies.map(([name, ceo_name, bnum, address]) => {
    const firm = { name, ceo_name, bnum, address, type: '의료기기', industry: '도소매' }
    return allRecords.add('companies', firm).num
  })
  const share = (requester: number, target: number, status: string) =>
    allRecords.add('company_shares', { requester, target, status })
  share(company, SAEROM, 'approved')
  // Direction matters here: this request waits for an answer from the scope's company, while the
  // next one waits for the other side.
  share(asks, company, 'waiting')
  share(company, isAsked, 'waiting')
  share(company, refuses, 'rejected')
}
