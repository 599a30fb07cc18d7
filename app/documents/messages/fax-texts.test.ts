/*
 * Tests the texts around a fax: the label taken from a file name, the title built from such
 * labels, and the address entries parsed from pasted lines.
 */
import { expect, test } from 'vitest'
import { parseFaxEntries } from './fax-addresses'
import { buildFaxTitle, cleanFaxFileLabel } from './fax-title'

// The patient's name is cut off only before a space or "님", so "환자갑순" stays whole. A name that is
// the entire label stays too.
test.each([
  ['환자갑_처방전.pdf', '처방전'],
  ['신분증(1).jpg', '신분증'],
  ['환자갑님 위임장.hwp', '위임장'],
  ['환자갑.png', '환자갑'],
  ['환자갑순 계약서.pdf', '환자갑순 계약서'],
  ['파일.pdf', ''],
])('the label of %s is "%s"', (name, label) => expect(cleanFaxFileLabel(name, '환자갑 ')).toBe(label))

// Two files with the same label count once. In the fourth row the company would make 41
// characters, one more than allowed, so it is left out.
test.each([
  ['가나의료', '환자갑', ['환자갑_처방전.pdf', '신분증(1).jpg'], '[가나의료] 환자갑 처방전 외 1건'],
  ['가나의료', '환자갑', ['파일.pdf'], '[가나의료] 환자갑 서류 송부'],
  ['', '', ['처방전.pdf', '처방전(2).pdf'], '처방전'],
  ['가'.repeat(31), '환자갑', ['처방전.pdf'], '환자갑 처방전'],
  ['', '가'.repeat(50), [], '가'.repeat(40)],
])('the fax title for %s, %s and %j is "%s"', (company, patient, files, title) =>
  expect(buildFaxTitle(company, patient, files)).toBe(title),
)

test('addresses are parsed from a pasted spreadsheet, and lines without a single number are named', () => {
  // The first two lines become the same entry once spaces are removed, and the third column is
  // ignored. "23334444" gets back its zero.
  const pasted =
    '강화 지사\t02-000-0001\r\n강화지사\t02-000-0001\t비고\n\n부천지사\t팩스 0320000002\r\n수원지사\t(031) 555-1234\n서울지사\t23334444'
  // Refused lines come back unchanged and in order. The last has a valid number but no name.
  const refused = [
    '번호 없음',
    '내선\t031-555-1234 (내선 3)',
    '내선\t031-555-1234 (3)',
    '내선\t031-555-1234 #3',
    '두 번호\t031-555-1234 031-555-1235',
    '두 번호\t02-123-4567-8',
    '짧은 번호\t032-1-2',
    '\t02-000-0001',
  ]
  expect(parseFaxEntries([pasted, ...refused].join('\n'))).toEqual({
    entries: [
      { name: '강화지사', fax_number: '02-000-0001' },
      { name: '부천지사', fax_number: '0320000002' },
      { name: '수원지사', fax_number: '031555-1234' },
      { name: '서울지사', fax_number: '023334444' },
    ],
    refused,
  })
})
