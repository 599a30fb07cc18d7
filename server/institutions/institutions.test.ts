/*
 * Checks the institution routes against one server that the tests share. Records stay from test to
 * test, so the order matters: the last test reads what the first workbook case stored, and the
 * repeated upload meets institutions of the second. Workbooks are sent as plain text, even under
 * an xlsx name, because the reader looks at the bytes.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Row } from '../engine'
import { placeholderPicture } from '../sites/placeholder-picture'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

/**
 * Names come in the order of the route, by company_name and then num, and without per_page at most
 * ten arrive. `as` names a user or, as for the guest below, holds a token.
 */
const names = async (as: string, fields: Row = {}) =>
  (await server.ask('GET /getCompany', fields, as)).body.companies.map((row: Row) => row.company_name)

test('a company sees its own institutions and those of the operator, by type and region', async () => {
  const form = new FormData()
  const fields = {
    company_name: '우리 요양원',
    company_type: '01',
    address: '충청북도 보기시',
    company_id: '',
  }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  form.append('business_license', new Blob([new Uint8Array(placeholderPicture)]), '등록증.png')
  // The form's code is blank, so company_id is the one that the server made: M followed by num.
  const { num, company_id } = (await server.ask('POST /registerClient', form, 'staff')).body.data

  expect(await names('admin', { type: '01' })).toEqual(['가온노인요양원', '우리 요양원'])
  // The form sends an address but no area, and the filter by area still has to find the
  // institution.
  expect(await names('admin', { area: '011' })).toEqual(['우리 요양원'])
  expect(await names('admin2', { type: '01' })).toEqual(['가온노인요양원'])

  // Institutions without a code get one: favourites and licences refer to it.
  const license = (await server.ask(`GET /getBusinessLicense/${company_id}`, {}, 'admin')).body.data
  expect((await fetch(license.url)).headers.get('content-type')).toBe('image/png')
  // The refused request has to come first: once the record is gone, the answer would be 404
  // instead of 403.
  expect((await server.ask('DELETE /deleteCompany', { num }, 'admin2')).status).toBe(403)
  expect((await server.ask('DELETE /deleteCompany', { num }, 'admin')).status).toBe(200)
})

test('a favourite belongs to the company that marked it', async () => {
  const [{ company_id }] = (await server.ask('GET /getCompany', {}, 'admin')).body.companies
  // Sends the same request each time: the first finds no mark and adds one, the second removes it.
  const toggle = () => server.ask(`POST /updateFavorite/${company_id}`, {}, 'admin')
  expect((await toggle()).body.data.favorite).toBe(true)
  expect(await names('admin', { favorite_filter: 'favorites' })).toHaveLength(1)
  expect(await names('admin2', { favorite_filter: 'favorites' })).toHaveLength(0)
  expect((await toggle()).body.data.favorite).toBe(false)
})

test('guests of the operator cannot change its shared list', async () => {
  const { allRecords } = server.as()
  allRecords.add('company_shares', { requester: 43, target: 32, status: 'approved' })
  const guest = (await server.ask('POST /switchCompany', { targetCompanyKey: 32 }, 'staff')).body.token
  // This record belongs to the company that the guest has switched to, so the company check inside
  // the delete would let it through. The 403 has to come from the guard that runs before it.
  const { num } = allRecords.first('institutions', { companykey: 32 })!
  const asked = [
    server.ask('DELETE /deleteCompany', { num }, guest),
    server.ask('POST /registerClient', { company_name: '손님', address: '서울' }, guest),
  ]
  expect((await Promise.all(asked)).map(({ status }) => status)).toEqual([403, 403])
})

// In the second case the first row is inserted, the second repeats it and is skipped, and the
// third is inserted because its address differs: two rows processed. A refusal carries no data,
// hence undefined.
test.each([
  ['거래처 목록\n거래처명,기관기호,거래처 유형\n새봄요양원,B1,1\n새봄방문요양,B2,방문요양', [200, 2]],
  ['거래처명,전화번호,주소\n두번요양원,02-1,서울\n두번요양원,02-1,서울\n두번요양원,02-2,부산', [200, 2]],
  ['거래처명,기관기호,대표자명', [400, undefined]],
])(
  'a workbook is read below its title, each institution once, and refused without rows: %j',
  async (text, expected) => {
    const form = new FormData()
    form.append('company', new Blob([text]), '거래처.xlsx')
    const { status, body } = await server.ask('POST /uploadCompanyExcel', form, 'staff')
    expect([status, body.data?.rowsProcessed]).toEqual(expected)
  },
)

test('a repeated upload creates no duplicates, with or without codes', async () => {
  const again = () => {
    const form = new FormData()
    form.append(
      'company',
      new Blob(['거래처명,기관기호,전화번호,주소\n두번요양원,,02,서울\n두번요양원,,03,부산\n두번의원,77,,']),
      '거래처.csv',
    )
    return server.ask('POST /uploadCompanyExcel', form, 'staff').then(({ body }) => body.data)
  }
  // Updates count as processed too: 두번요양원 is already stored for 서울 and 부산, so two rows change a
  // telephone and only 두번의원 is new.
  expect(await again()).toMatchObject({ rowsProcessed: 3, rowsFailed: 0 })
  // Now the values equal the stored ones. Two rows are found by name and address, the third by its
  // code 77.
  expect(await again()).toMatchObject({ rowsProcessed: 0, rowsSkipped: 3, rowsFailed: 0 })
})

test('an institution is known by name and business number, else by address, and gets its new telephone', async () => {
  const header = '거래처명,기관기호,사업자번호,주소,전화번호\n'
  const upload = async (...rows: string[]) => {
    const form = new FormData()
    form.append('company', new Blob([header + rows.join('\n')]), '거래처.csv')
    const { data } = (await server.ask('POST /uploadCompanyExcel', form, 'staff')).body
    return [data.rowsInserted, data.rowsUpdated, data.rowsSkipped]
  }
  const stored = () =>
    server
      .as()
      .allRecords.list('institutions', { company_name: '한결요양원' }, { sort: 'num' })
      .map(({ company_number, address, tel }) => [company_number, address, tel].join())
  // Only the first row has a business number, so the addresses decide, and they differ.
  expect(await upload('한결요양원,,123-45-67890,서울 1,02-111-0001', '한결요양원,,,부산 1,')).toEqual([
    2, 0, 0,
  ])
  // The number finds the first record although the address is blank. The third row shares that
  // record's address, but their numbers differ and outweigh it, so it becomes a new institution.
  const rows = [
    '한결요양원,,1234567890,,02-111-0002',
    '한결요양원,,,부산 1,051-111-0001',
    '한결요양원,,999-99-99999,서울 1,',
    // Refused, because it contradicts the first row.
    '한결요양원,,1234567890,,02-111-0003',
  ]
  expect(await upload(...rows)).toEqual([1, 2, 0])
  expect(await upload(...rows)).toEqual([0, 0, 3])
  // The first record keeps its hyphens and its address: the upload differed from it only in the
  // telephone.
  expect(stored()).toEqual(['123-45-67890,서울 1,021110002', ',부산 1,0511110001', '999-99-99999,서울 1,'])
})

test('an institution has one row, and a replaced telephone is named', async () => {
  const upload = async (...rows: string[]) => {
    const form = new FormData()
    form.append('company', new Blob([['상호,전화', ...rows].join('\n')]), '거래처.csv')
    const { data } = (await server.ask('POST /uploadCompanyExcel', form, 'staff')).body
    return [data.rowsProcessed, data.failedRows.map(({ error }: Row) => error), data.remarks]
  }
  // The header is row 1, so the first institution is in row 2. The second row has neither number
  // nor address, but its name fits just one institution, so it counts as that one.
  const refused = expect.stringContaining('2행과 같은 대상이지만 값이 다릅니다: 전화번호')
  expect(await upload('하나의원,02-111-0001', '하나의원,02-111-0002')).toEqual([1, [refused], []])
  const remark = '2행: 전화번호 021110001 → 021110002'
  expect(await upload('하나의원,02-111-0002')).toEqual([1, [], [remark]])
})

test('a workbook may contain the code of a type, with or without its zero, or the name', async () => {
  // Both were uploaded above, one with the type 1 and one with the name 방문요양.
  expect(await names('staff', { type: '01', search: '새봄' })).toEqual(['새봄요양원'])
  expect(await names('staff', { type: '03', search: '새봄' })).toEqual(['새봄방문요양'])
})
