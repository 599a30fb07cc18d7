import * as library from '@e965/xlsx'
import { expect, test } from 'vitest'
import { readRecords, recordsOf, remarksOf, type Sheet } from './read-records'
import { readAnySheet, readQuickSheet } from './sheet'
import { CLIENT_SHEET, HISTORY_SHEET, INSTITUTION_SHEET, ORDER_SHEET, STOCK_SHEET } from './sheets'

function bytesOf(rows: unknown[][], merges: string[] = []): Uint8Array {
  const sheet = library.utils.aoa_to_sheet(rows)
  sheet['!merges'] = merges.map((range) => library.utils.decode_range(range))
  const book = library.utils.book_new()
  library.utils.book_append_sheet(book, sheet)
  return new Uint8Array(library.write(book, { type: 'array', bookType: 'xlsx' }))
}

interface Case {
  sheet?: Sheet
  rows: unknown[][]
  merges?: string[]
  fields: object[]
  remarks?: string[]
}

const A = '500101-1000001'
const approval = [['고객 명부', '', '결재'], ['', '', '담당', '대표'], ['작성'], ['지점'], ['기준']]

test.each<[string, Case]>([
  [
    'two telephones and two remarks in columns of their own',
    {
      rows: [
        ['고객명', '휴대폰', '전화번호', '비고', '메모'],
        ['김하늘', '010-1111-0001', '02-111-0001', '문 앞', '오후 방문'],
        ['이바다', '', '010-1111-0002', '', '오전'],
      ],
      fields: [
        { name: '김하늘', phone1: '01011110001 / 021110001', remark: '문 앞 / 오후 방문' },
        { name: '이바다', phone1: '01011110002', remark: '오전' },
      ],
    },
  ],
  [
    'a column that repeats another one is named if it says something else',
    {
      rows: [
        ['고객명', '성명', '주소', '주소1'],
        ['김하늘', '김하늘', '서울', '부산'],
        ['이바다', '', '', '부산'],
      ],
      fields: [
        { name: '김하늘', address: '부산' },
        { name: '이바다', address: '부산' },
      ],
      remarks: ['다른 열과 겹쳐 저장되지 않는 값: 주소(2행)'],
    },
  ],
  [
    'a filled column without a header is named',
    {
      rows: [
        ['고객명', '연락처', '', ''],
        ['김하늘', '010-1111-0001', '', '02-111-0001'],
      ],
      fields: [{ name: '김하늘', phone1: '01011110001' }],
      remarks: ['인식되지 않아 무시되는 열: D열(제목 없음)'],
    },
  ],
  [
    'a couple shares merged cells',
    {
      rows: [
        ['고객명', '연락처', '주소'],
        ['김하늘', '010-1111-0001', '서울 1'],
        ['이바다', '', ''],
        ['박가람', '', ''],
      ],
      merges: ['B2:B3', 'C2:C3'],
      fields: [
        { name: '김하늘', phone1: '01011110001', address: '서울 1' },
        { name: '이바다', phone1: '01011110001', address: '서울 1' },
        { name: '박가람' },
      ],
    },
  ],
  [
    'two rows of one merged name are one client',
    {
      rows: [
        ['고객명', '연락처', '주소'],
        ['김하늘', '010-1111-0001', '서울 1'],
        ['', '010-1111-0002', ''],
      ],
      merges: ['A2:A3'],
      fields: [{ name: '김하늘', phone1: '010-1111-0001 / 010-1111-0002', address: '서울 1' }],
    },
  ],
  [
    'cells under a merged header belong together',
    {
      rows: [
        ['고객명', '연락처', '', '주소', ''],
        ['김하늘', '010-1111-0001', '02-111-0001', '서울 1', '101호'],
      ],
      merges: ['B1:C1', 'D1:E1'],
      fields: [{ name: '김하늘', phone1: '010-1111-0001 / 02-111-0001', address: '서울 1 101호' }],
    },
  ],
  [
    'headers of two lines',
    {
      rows: [
        ['고객', '', '연락처', '', '비고'],
        ['성명', '주민번호', '본인', '보호자', ''],
        ['김하늘', A, '010-1111-0001', '010-1111-0002', '문 앞'],
      ],
      merges: ['A1:B1', 'C1:D1', 'E1:E2'],
      fields: [{ name: '김하늘', number: A, phone1: '010-1111-0001 / 010-1111-0002', remark: '문 앞' }],
    },
  ],
  [
    'each row of a merged customer stays an order, and quantities count once',
    {
      sheet: ORDER_SHEET,
      rows: [
        ['주문일자', '고객명', '제품명', '수량'],
        ['27.1.5', '김하늘', '거즈', 3],
        ['', '', '붕대', ''],
      ],
      merges: ['A2:A3', 'B2:B3', 'D2:D3'],
      fields: [
        { orderdate: '2027-01-05', name: '김하늘', product_name: '거즈', product_quantity: '3' },
        { orderdate: '2027-01-05', name: '김하늘', product_name: '붕대' },
      ],
    },
  ],
  [
    'a header below an approval box, with marks',
    {
      rows: [
        ...approval,
        ['고객명(필수)', '연락처1 (선택)', '연락처(보호자)'],
        ['김하늘', '1011110001', '02'],
      ],
      fields: [{ name: '김하늘', phone1: '01011110001' }],
      remarks: ['인식되지 않아 무시되는 열: 연락처(보호자)'],
    },
  ],
  [
    'an approval box beside the first rows, and headers repeated on the next page',
    {
      rows: [
        ['고객 명부', '', '담당자', '대표'],
        ['', '', '', '결재'],
        ['고객명', '연락처', '비고', ''],
        ['김하늘', '010-1111-0001', '문 앞', ''],
        ['고객명', '연락처', '비고', ''],
        ['이바다', '010-1111-0002', '오전', ''],
      ],
      merges: ['D2:D6'],
      fields: [
        { name: '김하늘', phone1: '01011110001', remark: '문 앞' },
        { name: '이바다', phone1: '01011110002', remark: '오전' },
      ],
    },
  ],
  [
    'the same for stock; a second quantity is another one',
    {
      sheet: STOCK_SHEET,
      rows: [...approval, ['품목명', '수량', '수량'], ['거즈', '', 5]],
      fields: [{ name3: '거즈' }],
      remarks: ['다른 열과 겹쳐 저장되지 않는 값: 수량(7행)'],
    },
  ],
  [
    'a closing line',
    {
      rows: [
        ['고객명', '주소'],
        ['김하늘', '서울'],
        ['', '- 이 하 여 백 -'],
        ['작성자 홍길동', ''],
      ],
      fields: [{ name: '김하늘', address: '서울' }],
      remarks: ['"이하여백" 아래의 1개 행은 읽지 않습니다.'],
    },
  ],
])('%s', (_, { sheet = CLIENT_SHEET, rows, merges, fields, remarks = [] }) => {
  const bytes = bytesOf(rows, merges)
  for (const content of [readQuickSheet(bytes)!, readAnySheet(library, bytes)]) {
    const read = readRecords(sheet, recordsOf(sheet, content.rows).records)
    expect(read.map((row) => row.fields)).toEqual(fields)
    expect(remarksOf(sheet, content)).toEqual(remarks)
  }
})

test.each([
  [CLIENT_SHEET, "'고객명' 열을"],
  [ORDER_SHEET, "'고객명' 열을"],
  [STOCK_SHEET, "'품목명' 열을"],
  [INSTITUTION_SHEET, "'거래처명' 열을"],
  [HISTORY_SHEET, ''],
])('a file without headers is refused once', (sheet, fault) => {
  const { rows } = readQuickSheet(bytesOf([['가', '나'], ['다']]))!
  const read = () => recordsOf(sheet, rows)
  if (fault) expect(read).toThrow(fault)
  else expect(read().records).toHaveLength(1)
})

test('a locked file is refused by name', () => {
  const file = library.CFB.utils.cfb_new({})
  for (const part of ['EncryptionInfo', 'EncryptedPackage'])
    library.CFB.utils.cfb_add(file, `/${part}`, Uint8Array.of(4, 0, 3, 0))
  const bytes = new Uint8Array(library.CFB.write(file, { type: 'buffer' }) as Buffer)
  expect(() => readAnySheet(library, bytes)).toThrow('암호가 걸린 파일')
})

test('a file whose first sheet is hidden is refused', () => {
  const book = library.utils.book_new()
  for (const name of ['2025', '2026'])
    library.utils.book_append_sheet(book, library.utils.aoa_to_sheet([['고객명'], [name]]), name)
  book.Workbook = { Sheets: [{ Hidden: 1 }, {}] }
  const bytes = new Uint8Array(library.write(book, { type: 'array', bookType: 'xlsx' }))
  expect(readQuickSheet(bytes)).toBeNull()
  expect(() => readAnySheet(library, bytes)).toThrow('첫 번째 시트가 숨겨져')
})
