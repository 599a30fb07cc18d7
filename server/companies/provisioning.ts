/*
 * Lets the operator's administrators register manufacturers, look up companies and grant them
 * features. Registration creates the company first and then its account, because the account needs
 * the new company's number. Both lookups reduce companies to the same short form, and a grant is a
 * separate record that links a company to a feature.
 */
import { randomInt } from 'node:crypto'
import { hashPassword, refuse, type Call, type Route, type Row } from '../engine'
import { knownNamesOfNewOffice } from './names'

/**
 * The features that can be granted; grantFeature refuses any other value.
 */
const features = ['diabetes', 'assistive', 'virtual_account']

/**
 * Adds a manufacturer's office and its first account. Only this response contains the random password. The account has
 * no phone number: with the public number of the office, anyone could reset the password.
 */
function registerManufacturer({ allRecords, input }: Call): Row {
  const userId = String(input.user_name ?? '').trim()
  if (!String(input.name ?? '').trim()) refuse(400, '제조사명을 입력해주세요.')
  // Spaces around the login name are already trimmed, so this catches an empty name or whitespace
  // within it.
  if (!userId || /\s/.test(userId)) refuse(400, '로그인 아이디를 확인해주세요.')
  if (allRecords.first('staff', { userId })) refuse(409, '이미 사용 중인 아이디입니다.')
  const { name, ceo_name, phone, bnum, status = 200 } = input
  // Comes after all checks, because this call may already take the name away from another office.
  const known_names = knownNamesOfNewOffice(allRecords, name)
  const company = allRecords.add('companies', { name, known_names, ceo_name, phone, bnum, status })
  // The padding keeps leading zeros, so the password has eight digits in each case: 4217 becomes
  // "00004217".
  const initialPassword = String(randomInt(100_000_000)).padStart(8, '0')
  // Goes through the records of the new company, so that the account belongs there and not to the
  // operator who sends the request.
  allRecords.of(company.num).add('staff', {
    userId,
    name: input.manager_name || name,
    department: input.department ?? '대표',
    role: 'manufacturer',
    password: hashPassword(initialPassword),
  })
  return { data: { companykey: company.num, initialPassword }, message: '제조사가 등록되었습니다.' }
}

const listed = ({ num, name, ceo_name, cnum, bnum, phone }: Row) => ({
  company_id: num,
  company_name: name,
  ceo_name,
  cnum,
  bnum,
  phone,
})

function searchCompanies({ allRecords, input }: Call): Row {
  const search = { text: input.keyword, in: ['name', 'ceo_name', 'bnum', 'cnum'] }
  return { data: allRecords.list('companies', {}, { search, sort: 'name' }).map(listed) }
}

function companiesWithFeature({ allRecords, input }: Call): Row {
  const holders = allRecords.list('company_features', { feature: input.feature_type ?? null })
  // Grants hold only company numbers, so a second query fetches the companies themselves.
  return { data: allRecords.list('companies', { num: holders.map((row) => row.company) }).map(listed) }
}

function grantFeature({ allRecords, input }: Call): Row {
  const { company_id, feature_type: feature } = input
  if (!features.includes(feature)) refuse(400, '알 수 없는 기능입니다.')
  // Takes the number from the stored company, so a grant cannot refer to a company that does not
  // exist.
  const company = allRecords.get('companies', company_id)?.num ?? refuse(404, '회사를 찾을 수 없습니다.')
  // Keeps a company from getting the same feature twice.
  if (allRecords.first('company_features', { company, feature })) refuse(409, '이미 등록된 기능입니다.')
  allRecords.add('company_features', { company, feature })
  return { message: '기능이 등록되었습니다.' }
}

export const provisioningRoutes: Route[] = [
  { on: 'POST /registerCompany', run: registerManufacturer, for: 'operator administrators' },
  { on: 'GET /searchAllCompanies', run: searchCompanies, for: 'operator administrators' },
  { on: 'GET /getCompaniesByFeature', run: companiesWithFeature, for: 'operator administrators' },
  { on: 'POST /registerCompanyFeature', run: grantFeature, for: 'operator administrators' },
]
