/*
 * Checks the reading of workbooks from single cells up to whole sheets. The first tables test the
 * `read` of each kind of field and the splitting of pieces. The later tests share `SHEET` and send
 * rows through `readSentRows` and `readRows`, which must refuse totals, find the headers and
 * report what was left out.
 */
import { expect, test } from 'vitest'
import { amount, choice, code, day, payer, person, phone, pieces, piecesOf, text, type Field } from './fields'
import { readRows, readSentRows, sheetOf } from './read-rows'

// Keys are the written cells and values the expected results: undefined is a refused text, ""
// counts as no value. Keys without quotes become strings as well, so `read` gets text in each
// case.
test.each<[(...headers: string[]) => Field, Record<string, unknown>]>([
  [
    phone,
    {
      '010-1234-5678': '01012345678',
      1012345678: '01012345678',
      '(02) 123-4567': '021234567',
      '+82 10-1234-5678': '01012345678',
      '1588-1234': '1588-1234',
      '010-1234-5678(딸)': '010-1234-5678(딸)',
      '0': '',
      '1.01E+09': undefined,
    },
  ],
  [
    person,
    {
      503023000001: '0503023000001',
      1013000001: '0001013000001',
      '500101-1******': '500101-1******',
      // A telephone, and a care number.
      '01044440001': '01044440001',
      '0011112222': '0011112222',
      '5.0E+12': undefined,
    },
  ],
  [payer, { 1023456789: '1023456789', 2013000001: '0002013000001' }],
  [code, { '8801234567890': '8801234567890', '8.80123E+12': '', '0': '' }],
  [
    amount,
    {
      '108,000원': 108_000,
      '107999.99999999999': 108_000,
      '₩ 12,000': 12_000,
      '(12,000)': -12_000,
      '△12,000': -12_000,
      '0': 0,
      두개: undefined,
      '1,2': undefined,
    },
  ],
  [day, { '2026. 1. 5': '2026-01-05', '2026-13-40': undefined }],
  [pieces, { '1,003개': '1,003개', '1,3': '1,3', '0': undefined, 두개: undefined }],
  [(...headers) => choice({ 대여: '대여', 렌탈: '대여' }, ...headers), { ' 렌 탈': '대여', 춤: undefined }],
])('%o', (kind, cells) => {
  const { read } = kind('열')
  for (const [written, meant] of Object.entries(cells))
    expect([written, read(written)]).toEqual([written, meant])
})

// The count decides what a comma means: "1,3" for two goods is two numbers, while "1,000" stays
// one thousand.
test.each<[string, number, number[]]>([
  ['1,003개', 1, [1003]],
  ['1,3', 2, [1, 3]],
  ['12', 2, [12]],
  // One item, "거즈(소,대)".
  ['1,000', 2, [1000]],
])('the pieces "%s" of %i goods', (written, count, pieces) =>
  expect(piecesOf(written, count)).toEqual(pieces),
)

/**
 * The order of the headers is their priority: "휴대폰" wins over "전화" if a file has both. The sample
 * has no amount, so a row counts as the sample whatever its amount.
 */
const SHEET = sheetOf(
  { name: text('고객명', '성명'), phone1: phone('연락처1', '휴대폰', '전화'), paid: amount('금액') },
  { name: '이름이 없습니다.' },
  { name: '홍길동', phone1: '01000000000' },
)

test.each([
  [true, ['합 계', '계', '합계: 84명', '총 84명', '총 수량(개)', '누계 1,200', '서울지점 요약', '총합계']],
  [false, ['계산기', '총명환', '합계장부', '계(桂)나무', '요약본', '총무']],
])('totals are refused: %s', (isTotal, names) => {
  const read = readSentRows(
    SHEET,
    names.map((name) => ({ 고객명: name, 금액: '1' })),
  )
  // Only wrongly judged rows remain, so a failure shows their names.
  expect(read.filter(({ fault }) => Boolean(fault) !== isTotal)).toEqual([])
})

test('columns are found below a title by their first header; blank cells are absent', () => {
  const rows = [
    ['고객 목록', '', '금액'],
    ['* 성 명', '전화', '휴대폰', '금액', '금액', '색깔'],
    ['김하늘', '', '1011110001', '1,000', '5', '파랑'],
    ['이바다', '1011110002', '-', '없음', '', ''],
    ['박가람', '', '', '많이', '', ''],
    ['', '', '', '1', '5', ''],
    ['합 계', '', '', '1,001', '', ''],
    ['작성자: 박가람', '', '', '', '', ''],
    ['* 성 명', '전화', '휴대폰', '금액', '금액', '색깔'],
    ['홍길동', '', '01000000000', '', '', ''],
  ].map((cells, at) => ({ rowIndex: at + 1, cells }))
  const read = readRows(SHEET, { rows, hiddenRows: 3, otherSheets: ['2월'] })
  // Row 1 lacks a name column and can't be the header. Rows 2 and 9 have equally many known names,
  // and the first wins, which leaves row 9 as a repetition.
  expect(read.rows.map(({ rowIndex, fields, fault }) => [rowIndex, fields, fault])).toEqual([
    [3, { name: '김하늘', phone1: '01011110001', paid: 1000 }, ''],
    [4, { name: '이바다' }, ''],
    [5, { name: '박가람' }, "'금액' 값이 숫자가 아닙니다. (입력값: 많이)"],
    [6, { paid: 1 }, '이름이 없습니다.'],
    [7, { name: '합 계', paid: 1001 }, '합계 행은 등록하지 않습니다.'],
    [8, { name: '작성자: 박가람' }, '한 칸만 채워진 행은 등록하지 않습니다.'],
    [9, {}, '열 이름이 반복된 행입니다.'],
    [10, { name: '홍길동', phone1: '01000000000' }, ''],
  ])
  // Row 6 also has a second amount, but refused rows add no remarks, so only row 3 is listed.
  expect(read.remarks).toEqual([
    '인식되지 않아 무시되는 열: 금액(3행), 색깔(3행), 전화(4행)',
    '템플릿의 예시가 그대로 있습니다: 10행',
    '필터 등으로 숨겨진 3개 행은 읽지 않습니다.',
    '첫 번째 시트만 읽습니다. 읽지 않는 시트: 2월',
  ])
})
