/*
 * Builds small xlsx workbooks in memory and checks what becomes of them on the way from bytes to
 * rows. Cases that should be read go through both `readQuickSheet` and `readAnySheet`, then
 * `readRows`, and must give the same rows and remarks either way. Files refused as a whole are
 * tested apart: unclear column names throw in `readRows`, a locked file or a hidden first sheet in
 * `readAnySheet`.
 */
import * as library from '@e965/xlsx'
import { expect, test } from 'vitest'
import { readRows, type Sheet } from './read-rows'
import { readAnySheet, readQuickSheet } from './read-sheet'
import { CLIENT_SHEET, HISTORY_SHEET, INSTITUTION_SHEET, ORDER_SHEET, STOCK_SHEET } from './columns'

/**
 * Row 1 of the workbook is `rows[0]`. Merges are A1 ranges: 'B2:B3' covers the second cell of
 * `rows[1]` and `rows[2]`.
 */
function bytesOf(rows: unknown[][], merges: string[] = []): Uint8Array {
  const sheet = library.utils.aoa_to_sheet(rows)
  // A merge only records a range and copies no text. The cases fill the top left cell and leave
  // the covered ones empty, so the expected copies must come from the readers or `readRows`.
  sheet['!merges'] = merges.map((range) => library.utils.decode_range(range))
  const book = library.utils.book_new()
  library.utils.book_append_sheet(book, sheet)
  return new Uint8Array(library.write(book, { type: 'array', bookType: 'xlsx' }))
}

interface Case {
  sheet?: Sheet
  rows: unknown[][]
  merges?: string[]
  /** The fields of valid rows, the reason of others. */
  read: unknown[]
  /**
   * Left out means that no remark may appear, since the default is an empty list that is compared
   * too. The row in these remarks is the first data row, not the header's.
   */
  remarks?: string[]
}

/**
 * Two different numbers, so a refusal for a shared one comes from the merge and not from equal
 * values.
 */
const [A, B] = ['500101-1000001', '510202-2000002']
/**
 * Five rows, which push the header to row 6 and the data to row 7.
 */
const approval = [['고객 명부', '', '결재'], ['', '', '담당', '대표'], ['작성'], ['지점'], ['기준']]
/**
 * Matches a part of the message; `toEqual` accepts such a matcher inside the expected list.
 */
const SHARED = (name: string) => expect.stringContaining(`'${name}' 칸이 여러 행에 병합`)

// The expected values also fix the conversions: '27.1.5' becomes '2027-01-05', '1011110001' gains
// its leading zero, and a quantity of 3 is the text '3' in an order while 5 stays a number in
// stock. A faulty row is refused alone; its neighbours are still read.
test.each<[string, Case]>([
  [
    'each field takes one column, telephones in any order',
    {
      rows: [
        ['고객명', '전화번호', '휴대폰', '주민번호', '인정번호', '비고', '메모'],
        ['김하늘', '02-111-0001', '010-1111-0001', A, 'L0011112222', '문 앞', '오후'],
      ],
      read: [
        {
          name: '김하늘',
          landline: '021110001',
          mobile: '01011110001',
          number: 'L0011112222',
          resident: A,
          remark: '문 앞',
        },
      ],
      remarks: ['인식되지 않아 무시되는 열: 메모(2행)'],
    },
  ],
  [
    'a filled column without a header is named',
    {
      rows: [
        ['수급자명', '연락처', '', ''],
        ['김하늘', '010-1111-0001', '', '02-111-0001'],
      ],
      read: [{ name: '김하늘', phone1: '01011110001' }],
      remarks: ['인식되지 않아 무시되는 열: D열(2행)'],
    },
  ],
  [
    'a merged cell counts for each row of a couple',
    {
      rows: [
        ['고객명', '연락처', '주소'],
        ['김하늘', '010-1111-0001', '서울 1'],
        ['이바다', '', ''],
        ['박가람', '', '서울 2'],
      ],
      merges: ['B2:B3', 'C2:C3'],
      read: [
        { name: '김하늘', phone1: '01011110001', address: '서울 1' },
        { name: '이바다', phone1: '01011110001', address: '서울 1' },
        { name: '박가람', address: '서울 2' },
      ],
    },
  ],
  [
    'clients that share a merged name or number are refused',
    {
      rows: [
        ['고객명', '주민번호', '연락처'],
        ['김하늘', A, '010-1111-0001'],
        ['', '', '010-1111-0002'],
        ['이바다', B, '010-1111-0003'],
        ['박가람', '', '010-1111-0004'],
      ],
      merges: ['A2:A3', 'B4:B5'],
      read: [SHARED('고객명'), SHARED('고객명'), SHARED('주민번호'), SHARED('주민번호')],
    },
  ],
  [
    'a merged customer counts for each order, a merged quantity is refused',
    {
      sheet: ORDER_SHEET,
      rows: [
        ['주문일자', '고객명', '제품명', '수량'],
        ['27.1.5', '김하늘', '거즈', 3],
        ['', '', '붕대', 1],
        ['27.1.6', '이바다', '거즈', 2],
        ['27.1.6', '박가람', '거즈', ''],
      ],
      merges: ['A2:A3', 'B2:B3', 'D4:D5'],
      read: [
        { orderdate: '2027-01-05', name: '김하늘', product_name: '거즈', product_quantity: '3' },
        { orderdate: '2027-01-05', name: '김하늘', product_name: '붕대', product_quantity: '1' },
        SHARED('수량'),
        SHARED('수량'),
      ],
    },
  ],
  [
    'a price of several sizes',
    {
      sheet: STOCK_SHEET,
      rows: [
        ['품목명', '사이즈', '판매가격', '수량'],
        ['팬티', 'S', 1000, 5],
        ['', 'M', '', 6],
      ],
      merges: ['A2:A3', 'C2:C3'],
      read: [
        { name3: '팬티', size: 'S', price: 1000, quantity: 5 },
        { name3: '팬티', size: 'M', price: 1000, quantity: 6 },
      ],
    },
  ],
  [
    'an export that merges every cell with empty neighbours',
    {
      rows: [
        ['고객 목록', '', '', '출력일'],
        ['고객명', '', '연락처', '', '주소'],
        [],
        ['김하늘', '', '010-1111-0001', '', '서울 1'],
        [],
        ['', '', '', '1 / 1'],
      ],
      merges: ['A2:B3', 'C2:D3', 'E2:E3', 'A4:B5', 'C4:D5', 'E4:E5'],
      read: [
        { name: '김하늘', phone1: '01011110001', address: '서울 1' },
        '한 칸만 채워진 행은 등록하지 않습니다.',
      ],
    },
  ],
  [
    'a title above all columns that is also the name of one',
    {
      sheet: STOCK_SHEET,
      rows: [
        ['재고', '', ''],
        ['지점', '품목명', '수량'],
        ['서울', '거즈', 5],
        ['서울', '', 5],
      ],
      merges: ['A1:C1'],
      read: [{ name3: '거즈', quantity: 5 }, '품목명이 없습니다.'],
      remarks: ['인식되지 않아 무시되는 열: 지점(3행)'],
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
      read: [{ name: '김하늘', phone1: '01011110001' }],
      remarks: ['인식되지 않아 무시되는 열: 연락처(보호자)(7행)'],
    },
  ],
  [
    'an approval box across the headers',
    {
      rows: [
        ['고객 명부', '', '담당자', '대표'],
        ['', '', '', '결재'],
        ['고객명', '연락처', '비고', ''],
        ['김하늘', '010-1111-0001', '문 앞', ''],
      ],
      merges: ['D2:D4'],
      read: [{ name: '김하늘', phone1: '01011110001', remark: '문 앞' }],
    },
  ],
])('%s', (_, { sheet = CLIENT_SHEET, rows, merges, read, remarks = [] }) => {
  const bytes = bytesOf(rows, merges)
  // `readQuickSheet` can return null, as the last test shows; the `!` asserts that it can read
  // these workbooks.
  for (const content of [readQuickSheet(bytes)!, readAnySheet(library, bytes)]) {
    const reading = readRows(sheet, content)
    // A row with a fault is compared by its reason alone, whatever its fields contain. `toEqual`
    // ignores undefined keys, so an empty telephone may be absent or undefined.
    expect(reading.rows.map(({ fields, fault }) => fault || fields)).toEqual(read)
    expect(reading.remarks).toEqual(remarks)
  }
})

// The first entry is both the title and a text that the error must contain. With '연락처' merged over
// B1:C1, '010' and '02' both fall under one name, so the whole file is refused instead of single
// rows.
test.each<[string, Sheet, string[][], string[]?]>([
  ["'고객명' 열을", CLIENT_SHEET, [['가', '나'], ['다']]],
  ["'주문일자' 열을", ORDER_SHEET, [['고객명'], ['다']]],
  ["'품목명' 열을", STOCK_SHEET, [['가', '나'], ['다']]],
  ["'거래처명' 열을", INSTITUTION_SHEET, [['가', '나'], ['다']]],
  ["'구분' 열을", HISTORY_SHEET, [['가', '나'], ['다']]],
  // Two columns under one name.
  [
    "열 이름 '연락처' 칸이",
    CLIENT_SHEET,
    [
      ['고객명', '연락처', ''],
      ['김하늘', '010', '02'],
    ],
    ['B1:C1'],
  ],
  [
    "열 이름 '연락처' 칸이",
    CLIENT_SHEET,
    [
      ['고객', '연락처', ''],
      ['성명', '본인', '보호자'],
      ['김하늘', '010', '02'],
    ],
    ['B1:C1'],
  ],
  // Names in two rows.
  [
    "열 이름 '비고' 칸이",
    CLIENT_SHEET,
    [
      ['고객', '', '비고'],
      ['성명', '주민번호', ''],
      ['김하늘', A, '문 앞'],
    ],
    ['A1:B1', 'C1:C2'],
  ],
])('a file is refused once: %s', (reason, sheet, rows, merges) =>
  expect(() => readRows(sheet, readQuickSheet(bytesOf(rows, merges))!)).toThrow(reason),
)

test('a locked file is refused by name', () => {
  // Password-protected Office files are compound files instead of zip archives. The two entry
  // names imitate one; the four bytes in each are no real encrypted content.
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
  // Entries belong to the sheets by position: '2025' is hidden, '2026' stays visible.
  book.Workbook = { Sheets: [{ Hidden: 1 }, {}] }
  const bytes = new Uint8Array(library.write(book, { type: 'array', bookType: 'xlsx' }))
  // The quick reader declines with null, and the reason for the user comes from `readAnySheet`.
  // Neither falls back to the visible second sheet.
  expect(readQuickSheet(bytes)).toBeNull()
  expect(() => readAnySheet(library, bytes)).toThrow('첫 번째 시트가 숨겨져')
})
