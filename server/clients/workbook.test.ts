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
  records.add('clients', { name: '나라', number: '6001011000001' })
  records.add('clients', { name: '나무', phone1: '01011110008', address: '서울' })
  const rows: [outcome: string, name: string, number: string, phone: string, more?: Row][] = [
    // Blank cells change nothing.
    ['update', '가온', 'L0011112222', '010-1111-0009'],
    ['nameOnly', '나래', '', '1011110002'],
    ['invalid', '나무', '', '', { 주소1: '부산' }],
    ['update', '다온', '500101-1000001', '', { 주소1: '부산' }],
    // A client has one row.
    ['skip', '다온', '5001011000001', '', { 주소1: '부산' }],
    ['invalid', '다온', '500101-1000001', '', { 주소1: '부산', 상세주소1: '101호' }],
    ['nameMismatch', '나리', '6001011000001', '', { 비고: '오타' }],
    // Two people with one birthday; one person with and without a number.
    ['new', '라온', '510101-1******', '01011110003'],
    ['invalid', '라온', '510101-1******', '01011110004'],
    ['new', '마루', '510101-1******', '01011110005'],
    ['invalid', '마루', '5101011000005', '01011110005'],
    ['skip', '마루', '510101-1******', '01011110005'],
    // A second card of one person; namesakes.
    ['new', '가온', '5201011000006', '01011110009'],
    ['invalid', '가온', '5301011000006', ''],
    ['new', '바다', '', '01011110006'],
    ['new', '바다', '', '01011110007'],
    ['invalid', '바다', '5301011000007', ''],
    ['invalid', '바다', '', ''],
    // Lost zeros and invalid cells.
    ['new', '사랑', '503023000008', '-', { 자격유형: '기초생활수급자', 카테고리: '산소' }],
    ['invalid', '아름', '', '', { 자격유형: '2종' }],
    ['invalid', '아름', '', '', { 카테고리: '산소', 자격유형: '의료급여' }],
    ['invalid', '아름', '', '1.01E+09'],
    ['invalid', '합계', '', '', { 비고: '18명' }],
    ['invalid', '작성: 김과장', '', '확인: 이대표', { 주소1: '2026-12-31' }],
  ]
  const sheet = rows.map(([, name, number, phone, more]) => ({
    '성명 *': name,
    [NUMBER]: number,
    휴대폰: phone,
    ...more,
  }))
  const [said, done] = await bring(HEADERS, sheet)
  expect(said).toEqual(rows.map(([outcome]) => outcome))
  expect(done).toMatchObject({ rowsInserted: 6, rowsUpdated: 4, rowsSkipped: 2, rowsFailed: 12 })

  const stored = (name: string, ...fields: string[]) =>
    records.list('clients', { name }).map((client) => fields.map((field) => client[field]).join())
  expect(stored('가온', 'type', 'target', 'number', 'phone1', 'phone2')).toEqual([
    '급여,감경,L0011112222,01011110001,01011110009',
    '비급여,,5201011000006,01011110009,',
  ])
  expect(stored('나래', 'target', 'phone1')).toEqual(['감경,01011110002'])
  expect(stored('다온', 'address', 'address_detail')).toEqual(['부산,'])
  expect(stored('나라', 'remark')).toEqual(['오타'])
  expect(stored('마루', 'number')).toEqual(['510101-1******'])
  expect(stored('사랑', 'number', 'phone1', 'sub_type')).toEqual(['0503023000008,,기초'])

  // A repeated upload adds no client.
  expect(await upload(HEADERS, sheet)).toMatchObject({ rowsInserted: 0 })
})

test('an import fills and corrects cards, and names what it replaces or leaves out', async () => {
  const { records } = server.as()
  const [A, B, C] = ['550101-1000001', '550102-1000002', '550103-1000003']
  const [ONE, TWO, THREE] = ['01055550001', '01055550002', '01055550003']
  const care = { type: '급여', target: '감경', name: '도담', number: 'L0055000001' }
  const cases: [card: Row | null, row: Row, stored: Row, remarks?: string[]][] = [
    [
      { ...care, phone1: ONE, remark: '단골' },
      { 주민번호: A, 인정번호: care.number, 연락처: TWO, 비고: '단골 ', 카테고리: '산소' },
      { type: '급여', target: '감경', number: care.number, resident: A, phone1: TWO, remark: '단골' },
      ['카테고리 산소 저장 안 함', `연락처1 ${ONE} → ${TWO}`],
    ],
    [
      {
        customer_type: '산소',
        sub_type: '기초',
        name: '두리',
        number: B,
        phone1: ONE,
        phone2: TWO,
        remark: '단골',
      },
      { 주민번호: B, 인정번호: 'L0055000002', 휴대폰: THREE, 비고: '새 메모' },
      { type: '비급여', sub_type: '기초', number: B, phone1: ONE, phone2: TWO, remark: '단골' },
      ['비고 "새 메모" 저장 안 함', '번호 L0055000002 저장 안 함', `연락처 ${THREE} 저장 안 함`],
    ],
    // Known telephones change nothing, and one that the row names is not replaced.
    [
      { name: '모아', phone1: ONE, phone2: TWO },
      { 연락처1: TWO, 주소: '서울' },
      { phone1: ONE, phone2: TWO },
    ],
    [
      { name: '보람', phone1: ONE, phone2: TWO },
      { 연락처1: TWO, 연락처2: THREE },
      { phone1: THREE, phone2: TWO },
      [`연락처1 ${ONE} → ${THREE}`],
    ],
    [{ name: '새롬', phone1: ONE }, { 연락처1: `${ONE} / ${TWO}` }, { phone1: ONE, phone2: TWO }],
    [
      { name: '소망', number: C, phone1: ONE },
      { 주민번호: '550103-1******', 휴대폰: ONE, 주소: '서울' },
      { number: C },
    ],
    [
      { name: '한솔', phone1: ONE, address: '서울 1', address_detail: '101호' },
      { 연락처: ONE, 주소: '부산 2' },
      { address: '부산 2', address_detail: '' },
      ['주소1 "서울 1 101호" → "부산 2"'],
    ],
    // New clients.
    [
      null,
      { 인정번호: 'L0055000004', 전화번호: ONE, 휴대폰: TWO },
      { type: '급여', phone1: TWO, phone2: ONE },
    ],
    [
      null,
      { 주민번호: '560101-1000001', 인정번호: 'L0055000005', 구분: '당뇨' },
      { type: '비급여', customer_type: '당뇨', number: '560101-1000001' },
      ['번호 L0055000005 저장 안 함'],
    ],
  ]
  const columns = [
    '주민번호',
    '인정번호',
    '연락처',
    '연락처1',
    '연락처2',
    '전화번호',
    '휴대폰',
    '주소',
    '비고',
    '카테고리',
    '구분',
  ]
  for (const [at, [card, row, stored, remarks = []]] of cases.entries()) {
    const name = card?.name ?? `새봄${at}`
    if (card) records.add('clients', card)
    const headers = ['고객명', ...columns.filter((column) => column in row)]
    const sheet = [{ 고객명: name, ...row }]
    const [[said], done] = await bring(headers, sheet)
    expect(done.remarks).toEqual(remarks.map((text) => `2행: ${text}`))
    expect([said === 'new', records.list('clients', { name })]).toMatchObject([!card, [stored]])
    // A repeated file changes nothing.
    expect(await upload(headers, sheet)).toMatchObject({ rowsSkipped: 1, rowsProcessed: 0, rowsFailed: 0 })
  }
})

test("the program's own export changes nothing", async () => {
  const { records } = server.as()
  const care = {
    type: '급여',
    target: '감경',
    name: '하람',
    number: 'L0066000001',
    resident: '5601011000001',
  }
  records.add('clients', { ...care, phone1: '01066660001', phone2: '026660001', remark: '문 앞' })
  const row = {
    환자명: care.name,
    자격유형: '감경',
    주민등록번호: care.number,
    연락처: '010-6666-0001 / 02-666-0001',
    비고: '문 앞',
  }
  // A client with two rentals has two rows.
  const done = await upload(
    [...Object.keys(row), '가정용 산소번호'],
    [row, { ...row, '가정용 산소번호': 'H-2' }],
  )
  expect(done).toMatchObject({ rowsSkipped: 2, rowsProcessed: 0, rowsFailed: 0 })
  expect(done.remarks).toEqual(['인식되지 않아 무시되는 열: 가정용 산소번호(3행)'])
})
