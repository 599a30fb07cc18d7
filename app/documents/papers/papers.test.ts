// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { $globalState } from '@/core'
import type { PaperOrder } from '../screens'
import { numberToKorean, numberOfCell } from './amounts'
import { fillPaper, PAPERS, renderForPrint, sumUp, updateRow, type PaperKind } from './paper'

// Digits are read in groups of four: 1,234,000 splits into 123 with 만 and 4000 without a unit. A
// group of zeros loses its unit too, so 100,010,000 has no trailing words after 만.
test.each([
  [0, '영원정'],
  [1, '일원정'],
  [10, '일십원정'],
  [1001, '일천일원정'],
  [10_000, '일만원정'],
  [120_000, '일십이만원정'],
  [1_234_000, '일백이십삼만사천원정'],
  [100_010_000, '일억일만원정'],
  [10 ** 12, '일조원정'],
  [-25_000, '-이만오천원정'],
])('%i won is written out in words', (amount, words) => expect(numberToKorean(amount)).toBe(words))

// Text without a digit counts as 0, but two numbers, as in "2~3" or an amount with a percentage,
// are ambiguous and give NaN. `toBe` compares with `Object.is`, so NaN matches NaN.
test.each([
  ['12,500원', 12_500],
  ['', 0],
  ['-', 0],
  ['1.5', 1.5],
  ['2박스', 2],
  ['120,000(VAT 포함)', 120_000],
  ['월 120,000', 120_000],
  ['무상', 0],
  ['5만', NaN],
  ['12만 원', NaN],
  ['2~3', NaN],
  ['120,000(VAT 10% 포함)', NaN],
  ['할인 -5,000', -5000],
])('the number of the cell "%s" is %d', (text, number) => expect(numberOfCell(text)).toBe(number))

const line = (name: string, price: number, quantity: number, insuranceCode = '') => ({
  item: { category: '', subcategory: '', name, model: '', insuranceCode },
  trade: '구입',
  units: [{ barcode: '', size: 'M', note: '메모' }],
  price,
  quantity,
})

/**
 * Reads the real template, so renaming a class there that `fillPaper` looks for can break these
 * tests. The path is relative to the working directory.
 */
function filled(kind: PaperKind, lines: ReturnType<typeof line>[], stamp = '', isBlurred = false) {
  const text = readFileSync(`templates/${PAPERS[kind].template}`, 'utf8')
  const paper = new DOMParser().parseFromString(text, 'text/html')
  const order = {
    orderId: 1,
    kind: 'normal',
    customer: { name: '김<b>철수' },
    lines,
  } as unknown as PaperOrder
  // Filling the parsed template directly avoids `makePaper`, which would fetch it or ask the
  // desktop host for it.
  fillPaper(paper, kind, { order, stamp, isBlurred })
  return paper
}
const textOf = (paper: ParentNode, cell: string) => paper.querySelector(cell)?.textContent
const rows = (paper: ParentNode) =>
  [...paper.querySelectorAll('.item-row')].map((row) => [...row.children].map((cell) => cell.textContent))

// `fillPaper` takes the supplier's cells from this shared state, so it must be set before a
// document is filled.
beforeEach(() =>
  Object.assign($globalState, {
    company_ceo_name: '홍대표',
    company_industry: '도소매',
    company_type: '의료기기',
  }),
)

test('an estimate lists the products of the order', () => {
  const paper = filled('estimate', [
    line('침대', 10_000, 2, 'A-1'),
    line('매트', 5_000, 1),
    line('회수', 5, -1),
  ])
  // The line with quantity -1 is left out, and numbering counts only the remaining ones.
  expect(rows(paper)).toEqual([
    ['1', '침대 (A-1)', 'M', '2', '10,000', '20,000', '메모'],
    ['2', '매트', 'M', '1', '5,000', '5,000', '메모'],
  ])
  // The totals are 2 + 1 = 3 pieces and 20,000 + 5,000 = 25,000. The name's `<b>` stays literal
  // because fields are filled as text, not as HTML.
  expect(
    ['#total-quantity', '#total-amount', '.client-name-cell'].map((cell) => textOf(paper, cell)),
  ).toEqual(['3', '25,000', '김<b>철수 귀하'])
  // The industry belongs in the business cell and the type in the item cell, which is easy to
  // swap.
  expect([textOf(paper, '.supplier-business'), textOf(paper, '.supplier-item')]).toEqual([
    '도소매',
    '의료기기',
  ])
})

test('a statement has a full page of rows, and its amount in words', () => {
  const paper = filled('transaction', [line('침대', 1_234_000, 1)])
  expect(rows(paper)).toHaveLength(18)
  expect(rows(paper)[17]).toEqual(['18', '', '', '', '', ''])
  expect(textOf(paper, '.total-amount-text')).toBe('일백이십삼만사천원정 ( \\1,234,000 )')
  expect(textOf(filled('transaction', []), '.total-amount-text')).toBe('영원정 ( \\0 )')
  // With 20 products the padding loop would start at 21, beyond 18, so it adds no rows and cuts
  // none off.
  expect(rows(filled('transaction', Array(20).fill(line('침대', 1, 1))))).toHaveLength(20)
})

test('price, quantity and amount determine each other', () => {
  const paper = filled('estimate', [line('침대', 10_000, 1)])
  const [, , , quantity, price, amount] = paper.querySelector('.item-row')!.children
  // Imitates editing and leaving a field. The old text must be read before the change, or
  // `updateRow` would see no difference, and the totals come last because they add up the amounts
  // of the rows.
  const type = (cell: Element, text: string) => {
    const before = cell.textContent
    cell.firstElementChild!.textContent = text
    updateRow(cell.firstElementChild!, before)
    sumUp(paper)
  }
  type(quantity, '3')
  expect([amount.textContent, textOf(paper, '#total-amount')]).toEqual(['30,000', '30,000'])
  type(quantity, '2')
  // The amount now determines the price: 25,000 / 2 = 12,500.
  type(amount, '25,000')
  expect([price.textContent, textOf(paper, '#total-amount')]).toEqual(['12,500', '25,000'])
  type(quantity, '3')
  type(amount, '10,000')
  // 10,000 / 3 was already rounded to 3,333, so this retypes the same price. Recomputing would
  // give 9,999, hence an unchanged field must leave the amount alone.
  type(price, '3,333')
  expect([amount.textContent, textOf(paper, '#total-amount')]).toEqual(['10,000', '10,000'])
  type(price, '5만')
  expect([amount.textContent, textOf(paper, '#total-amount')]).toEqual(['?', '?'])
  type(price, '월 5,000')
  // An unclear amount makes the total unknown but does not overwrite the price, which keeps even
  // its extra text.
  type(amount, '10~20만')
  expect([price.textContent, textOf(paper, '#total-amount')]).toEqual(['월 5,000', '?'])
})

test('a printed document contains the entered texts, without marks of fields', () => {
  const paper = filled('estimate', [line('침대', 10_000, 1)], 'https://x/stamp.png')
  // Typed text lives in the `value` property, not in the markup, so printing has to copy it into a
  // span, where it is escaped.
  paper.querySelector('textarea')!.value = '<i>3일</i>'
  // Trimmed, this is a bare hyphen, which counts as a hint and leaves the printed cell empty.
  paper.querySelector('.supplier-manager .editable-field')!.textContent = ' - '
  paper.querySelector('.client-name-cell .editable-field')!.textContent = '김철수\n이영희 귀하'
  const printed = renderForPrint(paper, paper.body)
  expect(printed).toContain('&lt;i&gt;3일&lt;/i&gt;')
  expect(printed).toContain('stamp.png')
  expect(printed).toMatch(/pre-wrap[^<]*>김철수\n이영희 귀하/)
  expect(printed).not.toMatch(/contenteditable|textarea|placeholder|> - </)
  // The stamp sits in the same cell as the name, so clearing an empty field there removes both.
  paper.querySelector('.supplier-ceo .editable-field')!.textContent = ''
  expect(renderForPrint(paper, paper.body)).not.toContain('stamp.png')
})

test('data that is blurred for the demo login is also blurred in print', () => {
  const paper = filled('estimate', [], '', true)
  const printed = renderForPrint(paper, paper.body)
  // Blurring in print needs both the class on the cell and the style rule in the head to survive
  // the copy.
  expect(printed).toMatch(/class="[^"]*client-name-cell[^"]*blurred/)
  expect(printed).toContain('blur(3px)')
})
