import { afterAll, beforeAll, expect, test } from 'vitest'
import { readWorkbook, writeWorkbook, type Row } from '../engine'
import { startForTest, type TestServer } from '../testing/server'

let server: TestServer
beforeAll(async () => void (server = await startForTest()))
afterAll(() => server.close())

const ask = (on: string, fields: Row | FormData = {}) => server.ask(on, fields, 'admin')

async function upload(headers: string[], rows: Row[]): Promise<Row> {
  const cells = rows.map((row) => headers.map((name) => row[name] ?? ''))
  const sheet = writeWorkbook({ name: '고객', headers, rows: cells })
  const form = new FormData()
  form.append('recipients', new Blob([new Uint8Array(sheet)]), '고객.xlsx')
  return (await ask('POST /uploadRecipientsExcel', form)).body.data
}

/** The outcome of each row in the preview, and the result of the upload. */
async function bring(headers: string[], rows: Row[]): Promise<[said: string[], done: Row]> {
  const { data } = (await ask('POST /previewRecipientsMigration', { rows })).body
  const said = Object.entries<Row[]>(data)
    .filter(([, list]) => Array.isArray(list))
    .flatMap(([list, entries]) =>
      entries.map(({ rowIndex }) => [rowIndex, list.replace('Rows', '')] as const),
    )
    .sort(([one], [other]) => one - other)
  return [said.map(([, list]) => list), await upload(headers, rows)]
}

test('an upload registers, updates, skips and refuses rows as the preview said', async () => {
  const template = readWorkbook((await server.ask('GET /downloadBeneficiaryExcelTemplate')).body)
  const headers = Object.keys(template[0]).filter((name) => name !== 'rowIndex')
  const number = '인정번호(주민번호)'
  const rows: Row[] = [
    { 고객명: '엑셀 고객', [number]: '8001011000007' },
    { 고객명: '이바다', [number]: '480902-1000002', 비고: '새 메모' },
    { 고객명: '박가람', [number]: '651120-1000003' },
    { 고객명: '', [number]: '1', 비고: '이름 없음' },
  ]
  const { data } = (await ask('POST /previewRecipientsMigration', { rows })).body
  const outcomes = [data.newRows, data.updateRows, data.skipRows, data.invalidRows]
  expect(outcomes.map((list) => list.length)).toEqual([1, 1, 1, 1])

  expect(await upload(headers, rows)).toMatchObject({
    rowsInserted: 1,
    rowsUpdated: 1,
    rowsSkipped: 1,
    rowsFailed: 1,
    failedRows: [{ rowIndex: 5, error: '고객명이 없습니다.' }],
  })
}, 30_000)

const NUMBER = '주민등록번호'
const HEADERS = ['성명 *', NUMBER, '휴대폰', '주소1', '상세주소1', '카테고리', '자격유형', '비고']

test('each row changes the right client, adds one, or is refused', async () => {
  const { records } = server.as()
  const care = { type: '급여', target: '감경', name: '가온', number: 'L0011112222', phone1: '01011110001' }
  records.add('clients', care)
  records.add('clients', { ...care, name: '나래', number: '', phone1: '', sub_type: '기초' })
  records.add('clients', { name: '다온', number: '5001011000001', address: '서울', address_detail: '101호' })
  const rows: [outcome: string, name: string, number: string, phone: string, more?: Row][] = [
    // Blank cells change nothing.
    ['update', '가온', 'L0011112222', '010-1111-0009'],
    ['nameOnly', '나래', '', '1011110002'],
    ['update', '다온', '500101-1000001', '', { 주소1: '부산' }],
    // The new address has cleared the flat number, so this row changes it.
    ['update', '다온', '500101-1000001', '', { 주소1: '부산', 상세주소1: '101호' }],
    ['nameMismatch', '다운', '5001011000001', '', { 비고: '오타' }],
    // Two people with one birthday; one person with and without a number.
    ['new', '라온', '510101-1******', '01011110003'],
    ['invalid', '라온', '510101-1******', '01011110004'],
    ['new', '마루', '510101-1******', '01011110005'],
    ['update', '마루', '5101011000005', '01011110005'],
    ['skip', '마루', '510101-1******', '01011110005'],
    // A second card of one person; namesakes.
    ['new', '가온', '5201011000006', '01011110009'],
    ['invalid', '가온', '5301011000006', ''],
    ['new', '바다', '', '01011110006'],
    ['new', '바다', '', '01011110007'],
    ['invalid', '바다', '5301011000007', ''],
    ['skip', '바다', '', ''],
    // Lost zeros and invalid cells.
    ['new', '사랑', '503023000008', '-', { 자격유형: '기초생활수급자', 카테고리: '산소' }],
    ['invalid', '아름', '', '', { 자격유형: '2종' }],
    ['invalid', '아름', '', '', { 카테고리: '산소', 자격유형: '의료급여' }],
    ['invalid', '아름', '', '1.01E+09'],
    ['invalid', '합계', '', '', { 비고: '18명' }],
  ]
  const sheet = rows.map(([, name, number, phone, more]) => ({
    '성명 *': name,
    [NUMBER]: number,
    휴대폰: phone,
    ...more,
  }))
  const [said, done] = await bring(HEADERS, sheet)
  expect(said).toEqual(rows.map(([outcome]) => outcome))
  expect(done).toMatchObject({ rowsInserted: 6, rowsUpdated: 6, rowsSkipped: 2, rowsFailed: 7 })

  const stored = (name: string, ...fields: string[]) =>
    records.list('clients', { name }).map((client) => fields.map((field) => client[field]).join())
  expect(stored('가온', 'type', 'target', 'number', 'phone1')).toEqual([
    '급여,감경,L0011112222,01011110009',
    '비급여,,5201011000006,01011110009',
  ])
  expect(stored('나래', 'target', 'phone1')).toEqual(['감경,01011110002'])
  expect(stored('다온', 'address', 'address_detail', 'remark')).toEqual(['부산,101호,오타'])
  expect(stored('마루', 'number')).toEqual(['5101011000005'])
  expect(stored('사랑', 'number', 'phone1', 'sub_type')).toEqual(['0503023000008,,기초'])

  // A repeated upload adds no client.
  expect(await upload(HEADERS, sheet)).toMatchObject({ rowsInserted: 0 })
})

test('a client is known by either number, and a repeated file changes nothing', async () => {
  const { records } = server.as()
  const [A, B, C, D, E] = [1, 2, 3, 4, 5].map((at) => `55010${at}-100000${at}`)
  records.add('clients', { type: '급여', target: '감경', name: '도담', number: 'L0055000001' })
  records.add('clients', { name: '두리', number: B, remark: '단골' })
  records.add('clients', { name: '모아', number: C, customer_type: '산소', sub_type: '기초', remark: '단골' })
  records.add('clients', { name: '보람', phone2: '010-5555-0004' })
  const headers = [
    '고객명',
    '주민등록번호',
    '인정번호',
    '휴대폰',
    '전화번호',
    '연락처2',
    '카테고리',
    '자격유형',
  ]
  const rows: [outcome: string, ...cells: string[]][] = [
    ['update', '도담', A, 'L0055000001', '010-5555-0001', '02-555-0001', '', '', '감경'],
    ['update', '두리', B, 'L0055000002', '', '', '', '', ''],
    ['update', '모아', C, 'L0055000003', '', '', '', '', ''],
    ['skip', '보람', '', '', '010-5555-0004', '', '', '', ''],
    ['new', '새롬', D, 'L0055000004', '', '', '', '산소', '차상위'],
    ['new', '소망', E, 'L0055000005', '010-5555-0005', '010-5555-0006', '010-5555-0007', '', '의료급여'],
    ['new', '온유', '', 'L0055000006', '010-5555-0008', '', '', '당뇨', '차상위'],
    // Further rows of one client.
    ['update', '새롬', D, '', '010-5555-0009', '', '', '', ''],
    ['update', '새롬', D, '', '010-5555-0010', '010-5555-0011', '', '', ''],
    ['invalid', '새롬', D, '', '', '', '', '당뇨', ''],
  ]
  const sheet = rows.map(([, ...cells]) => Object.fromEntries(headers.map((name, at) => [name, cells[at]])))
  const [said] = await bring(headers, sheet)
  expect(said).toEqual(rows.map(([outcome]) => outcome))
  const names = new Set(rows.map(([, name]) => name))
  const stored = () =>
    [...names].flatMap((name) =>
      records
        .list('clients', { name })
        .map(({ type, target, customer_type, sub_type, number, resident, phone1, phone2, remark }) =>
          [
            name,
            type === '급여' ? target : `${customer_type} ${sub_type}`,
            number,
            resident,
            phone1,
            phone2,
            remark,
          ]
            .filter(Boolean)
            .join(),
        ),
    )
  const before = stored()
  expect(before).toEqual([
    `도담,감경,L0055000001,${A},01055550001,025550001`,
    `두리,일반,L0055000002,${B},단골`,
    `모아,산소 기초,${C},단골 / 인정번호 L0055000003`,
    '보람,일반 일반,010-5555-0004',
    `새롬,산소 차상위,${D},01055550009,01055550010,인정번호 L0055000004 / 연락처 01055550011`,
    `소망,의료급여,L0055000005,${E},01055550005,01055550007,연락처 01055550006`,
    '온유,당뇨 차상위,01055550008,인정번호 L0055000006',
  ])
  expect(await upload(headers, sheet)).toMatchObject({ rowsSkipped: 9, rowsProcessed: 0, rowsFailed: 1 })
  expect(stored()).toEqual(before)
})
