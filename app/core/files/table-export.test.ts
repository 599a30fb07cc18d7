// @vitest-environment happy-dom
import { read, utils } from '@e965/xlsx'
import { afterEach, expect, test, vi } from 'vitest'
import { $globalState } from '../session/global-state'
import { copyText } from './clipboard'
import { $dialog, dialogRequests, settleDialog } from '../dialogs/dialog'
import { confirmOverwrite } from '../http/merge-edits'
import { globalMessageSystem } from '../dialogs/message-centre'
import { $toast } from '../dialogs/notify'
import { collectNames } from '../text/redact-names'
import { saveFile } from './save-file'
import { saveWorkbook, tableHtml, type ExportTable } from './table-export'
import { writeWorkbook } from './xlsx'

/**
 * Created through `vi.hoisted`, because vitest moves `vi.mock` above the imports: a plain constant
 * could still be uninitialised when an imported module first asks for the desktop host.
 */
const save = vi.hoisted(() => vi.fn(() => Promise.resolve({ success: true })))
// Replaces `desktop` alone; the other exports of the module stay real.
vi.mock('../environment', async (original) => ({
  ...(await original<object>()),
  desktop: () => ({ saveFile: save }),
}))
// Takes the spy off `$toast.warning`, so that one row of the `test.each` below does not count the
// warnings of another. The tests that count calls of `save` clear it themselves.
afterEach(() => vi.restoreAllMocks())

/**
 * Holds the awkward cases together: brackets and a slash in the sheet name, a text that looks like
 * a formula, markup, a control character and an amount that is missing.
 */
const table: ExportTable = {
  name: '산소[1/2]',
  facts: ['2건'],
  columns: [
    { header: '성함', width: 15 },
    { header: '금액', width: 13, isAmount: true },
  ],
  rows: [
    ['=1+1 <b>&\u0001', 120_000],
    ['이하늘', null],
  ],
  redRows: [1],
}

test('a workbook holds its tables as they were given, amounts as numbers, texts as texts', () => {
  const above = [['점검표'], [], ['성명', '이하늘']]
  // Has no rows of its own, but three rows above the header, which therefore lands in row 4.
  const empty = {
    name: '빈 표',
    above,
    columns: [{ header: '월' }, { header: '일' }],
    rows: [],
    isBoxed: true,
  }
  // `cellNF` makes the reader keep number formats, which the check of `z` below needs.
  const book = read(writeWorkbook([table, empty]), { cellStyles: true, cellNF: true })
  // "[", "/" and "]" each turn into a space, which also leaves one at the end.
  expect(book.SheetNames).toEqual(['산소 1 2 ', '빈 표'])
  const [first, second] = book.SheetNames.map((name) => book.Sheets[name])
  // The control character is gone, "=1+1" is still text, and the missing amount is an empty cell
  // that the reader leaves out of its row.
  expect(utils.sheet_to_json(first, { header: 1 })).toEqual([
    ['성함', '금액'],
    ['=1+1 <b>&', 120_000],
    ['이하늘'],
  ])
  expect(first.B2).toMatchObject({ t: 'n', z: '#,##0' })
  // The filter spans the header and two rows. A boxed table gets none.
  expect([first['!autofilter'], second['!autofilter']]).toEqual([{ ref: 'A1:B3' }, undefined])
  expect(utils.sheet_to_json(second, { header: 1 })).toEqual([
    ['점검표'],
    [],
    ['성명', '이하늘'],
    ['월', '일'],
  ])
  // The title above the header is merged across both columns.
  expect(second['!merges']).toEqual([utils.decode_range('A1:B1')])
})

test('tableHtml escapes its cells and prints wide tables in landscape', () => {
  const html = tableHtml(table)
  expect(html).toContain('<td>=1+1 &lt;b&gt;&amp;')
  expect(html).toContain('<td class="amount">120,000원</td>')
  // Seven columns of 15 characters make 105, just over the limit of 100; the two original columns
  // make 28.
  const wide = { ...table, columns: Array.from({ length: 7 }, () => table.columns[0]) }
  expect([html, tableHtml(wide)].map((one) => one.includes('landscape'))).toEqual([false, true])
})

// The demo login is refused unless the table is open to all.
test.each([
  ['admin', false, true],
  ['test', false, false],
  ['test', true, true],
])('%s saves a table (open to all: %s): %s', async (id, openToAll, isSaved) => {
  save.mockClear()
  const warned = vi.spyOn($toast, 'warning')
  $globalState.id = id
  expect(await saveWorkbook('목록.xlsx', table, { openToAll })).toBe(isSaved)
  expect(save).toHaveBeenCalledTimes(isSaved ? 1 : 0)
  expect(warned).toHaveBeenCalledTimes(isSaved ? 0 : 1)
})

test('slashes in a file name become underscores', async () => {
  $globalState.id = 'admin'
  await saveFile('김/하늘 견적서.pdf', new Blob(['x']))
  expect(save).toHaveBeenLastCalledWith('김_하늘 견적서.pdf', expect.anything())
})

test('the demo login can neither save nor copy, and messages mask names', async () => {
  $globalState.id = 'test'
  save.mockClear()
  expect([await saveFile('신분증.png', new Blob(['x'])), await copyText('김하늘')]).toEqual([false, false])
  expect(save).not.toHaveBeenCalled()

  collectNames({ orders: [{ name: '김하늘', phone1: '01012345678' }], products: [{ name: '센서' }] })
  // Opens a dialog, reads the text it would show and closes it again. The promise is not awaited,
  // since it would wait for an answer to the dialog.
  const shownText = (text: string) => {
    void $dialog.confirm({ title: '삭제', text, html: `<b>${text}</b>` })
    const { options, id } = dialogRequests.at(-1) as unknown as { id: number; options: { text: string } }
    settleDialog(id, null)
    return options.text
  }
  expect(shownText('김하늘의 센서 2개를 회수할까요? (010-1234-5678)')).toBe(
    '○○○의 센서 2개를 회수할까요? (○○○-○○○○-○○○○)',
  )
  // This name was never collected, so it is masked because of the "님" behind it, while the general
  // word "고객님" stays readable.
  expect(shownText('박새롬님의 주문, 고객님 확인')).toBe('○○○님의 주문, 고객님 확인')
  void confirmOverwrite([{ label: '주소1', theirs: '서울시 중구 1', mine: '서울시 중구 2' }])
  const conflict = dialogRequests.at(-1) as unknown as { id: number; options: { html: string } }
  settleDialog(conflict.id, null)
  // The label of the field stays; both versions of the address are masked.
  expect([conflict.options.html.includes('주소1'), conflict.options.html.includes('중구')]).toEqual([
    true,
    false,
  ])
  globalMessageSystem.setUserId('test')
  globalMessageSystem.addMessage({ title: '발송 완료', text: '박새롬님에게 발송되었습니다.' })
  expect(globalMessageSystem.messages[0].text).toBe('○○○님에게 발송되었습니다.')

  // The same helper shows the name unchanged for another login.
  $globalState.id = 'admin'
  expect(shownText('김하늘님의 주문')).toBe('김하늘님의 주문')
})
