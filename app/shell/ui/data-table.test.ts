// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import DataTable from './DataTable.vue'
import TypedCell from './TypedCell.vue'
import { useList, type List, type ListOptions } from './useList'

// Each wrapper mounted below is unmounted after its test, including the cell that one test
// attaches to the document body.
enableAutoUnmount(afterEach)

/**
 * The rows cover the values a cell has to cope with: a filled record, a price of zero beside a
 * missing day and a name that looks like markup, and a record whose price, day and telephone
 * number are null or empty.
 */
const people = [
  { id: 1, name: '김영자', price: 120000, day: '2026-05-01 10:20:00', phone: '01012345678' },
  { id: 2, name: '<b>이춘식</b>', price: 0, day: null, phone: '' },
  { id: 3, name: '박말순', price: null, day: '', phone: null },
]
const columns = [
  { key: 'name', label: '고객명', sort: true },
  { key: 'price', label: '금액', type: 'money' },
  { key: 'day', label: '주문일', type: 'date' },
  { key: 'phone', label: '연락처', type: 'phone' },
]

/**
 * Mounts the table on a real list. `useList` runs inside the `setup` of a small host component, as
 * a composable would in a page, and `mount` runs that setup synchronously, so `list` is set when
 * the wrapper is returned. With `read` the fixed rows are left out, so that the list has to load
 * its own. The options are spread last, so a test can also replace `rows`.
 */
function table(props: object = {}, slots: object = {}, options: Partial<ListOptions<any, any>> = {}) {
  let list!: List
  const host = defineComponent({
    setup() {
      list = useList({ key: 'id', rows: options.read ? undefined : () => people, ...options })
      return () => h(DataTable as any, { list, columns, ...props }, slots)
    },
  })
  const wrapper = mount(host)
  return Object.assign(wrapper, { list })
}
/**
 * Cell texts of one body row, counted from 0. In a selectable table the checkbox takes the first
 * cell, which is why those tests look for the name in the second one.
 */
const texts = (wrapper: ReturnType<typeof table>, row: number) =>
  wrapper
    .findAll('tbody tr')
    [row].findAll('td')
    .map((cell) => cell.text())

test('the column type formats cells, a slot replaces them', () => {
  expect(texts(table(), 0)).toEqual(['김영자', '120,000', '2026-05-01', '010-1234-5678'])
  expect(texts(table(), 2)).toEqual(['박말순', '', '', ''])
  // The slot gets the raw value, so null can still be told from a price of 0. The formatted cell
  // of the same row is an empty string.
  const price = ({ value }: { value: number | null }) => h('i', value === null ? '미정' : `${value}원`)
  expect(texts(table({}, { price }), 2)[1]).toBe('미정')
  // The tags appear in the text itself, which shows that the name was inserted as text and not
  // parsed as markup.
  expect(texts(table(), 1)[0]).toBe('<b>이춘식</b>')
})

test('a click on a header sorts; "select all" covers selectable rows', async () => {
  const list = table({ selectable: (row: { id: number }) => row.id !== 2 })
  // "<" sorts before Hangul, so the row with id 2 moves to the top. The checkboxes below follow
  // this new order: `boxes[0]` belongs to id 2 and is disabled, `boxes[1]` to id 1.
  await list.find('.SortButton').trigger('click')
  expect(list.findAll('tbody tr td:nth-child(2)').map((cell) => cell.text())).toEqual([
    '<b>이춘식</b>',
    '김영자',
    '박말순',
  ])
  const [all, ...boxes] = list.findAll<HTMLInputElement>('input')
  await boxes[1].trigger('change')
  expect([all.element.indeterminate, boxes[0].element.disabled]).toEqual([true, true])
  // From the partial state, "select all" completes the selection instead of clearing it, and
  // leaves out id 2. Only the next change, with both selectable rows chosen, clears it.
  await all.trigger('change')
  expect(list.list.selected.map(({ id }) => id)).toEqual([1, 3])
  await all.trigger('change')
  expect(list.list.selected).toEqual([])
})

test('a row opens by click and Enter, once by a double click, but not by its own controls', async () => {
  const open = vi.fn()
  const list = table({ onRowClick: open, selectable: true }, { 'row-actions': () => h('button', '삭제') })
  const row = list.findAll('tbody tr')[0]
  await row.find('button').trigger('click')
  await row.find('input').trigger('click')
  expect(open).not.toHaveBeenCalled()
  // `detail` is the click count of the browser. A double click sends 1 and then 2, and only the
  // first may open the row.
  await row.find('td:nth-child(2)').trigger('click', { detail: 1 })
  await row.find('td:nth-child(2)').trigger('click', { detail: 2 })
  await row.trigger('keydown', { key: 'Enter' })
  await row.trigger('keydown', { key: ' ' })
  // The two calls come from the click with `detail` 1 and from Enter. The space key opens nothing.
  expect(open.mock.calls.map(([opened]) => opened.id)).toEqual([1, 1])
  expect(list.list.selected.map(({ id }) => id)).toEqual([1])
})

test('an empty list shows whether it is loading, failed or has no rows', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const read = vi.fn(async (): Promise<typeof people> => {
    throw new Error('closed')
  })
  const list = table({ emptyText: '주문이 없습니다.' }, {}, { read })
  // Nothing has been awaited yet, so the first read is still pending here. Its rejection arrives
  // with the flush below.
  expect(list.text()).toContain('불러오는 중')
  await flushPromises()
  expect(list.text()).toContain('목록을 불러오지 못했습니다.')
  // The next read succeeds without rows, so the retry button has to lead from the error to the
  // empty text.
  read.mockResolvedValue([])
  await list.find('.StateBlock button').trigger('click')
  await flushPromises()
  expect(list.text()).toContain('주문이 없습니다.')
})

test('a telephone number is shown with hyphens, and edited as it is stored', async () => {
  const [row] = people
  const list = { isSaving: false, edit: vi.fn() } as unknown as List<typeof row>
  const column = { key: 'phone', label: '연락처', type: 'phone' } as const
  const cell = mount(TypedCell<typeof row>, {
    props: { list, row, column, editing: true },
    attachTo: document.body,
  })
  const input = cell.find('input')
  expect(input.element.value).toBe('010-1234-5678')
  await input.trigger('focus')
  // Another text would lose the selection and move the cursor.
  expect(input.element.value).toBe('010-1234-5678')
  await input.trigger('blur')
  // The field shows hyphens that the stored number lacks, so comparing the two texts directly
  // would report an edit although nothing was typed.
  expect(list.edit).not.toHaveBeenCalled()

  await input.trigger('focus')
  // Only a complete number loses its hyphens. An unfinished one, or one with a note behind it, is
  // stored exactly as typed.
  for (const [typed, stored] of [
    ['010-1234-5679', '01012345679'],
    ['02-1', '02-1'],
    ['010-1234-5678 (아들)', '010-1234-5678 (아들)'],
  ]) {
    await input.setValue(typed)
    expect(list.edit).toHaveBeenLastCalledWith(row, { phone: stored })
  }
})

test('only rows near the visible part are rendered', () => {
  // All rows in four columns would make 20,000 cells. Fewer than 300 means fewer than 75 rows.
  const list = table({}, {}, { rows: () => Array.from({ length: 5000 }, (_, id) => ({ id })) })
  expect(list.findAll('tbody td').length).toBeLessThan(300)
})

test('the first rows render alone, the next ones after the first paint', async () => {
  // The copies need ids of their own, because the list uses `id` as its key.
  const rows = Array.from({ length: 25 }, (_, id) => ({ ...people[0], id }))
  const list = table({}, {}, { read: async () => rows })
  await flushPromises()
  expect(list.findAll('[data-row]').length).toBe(10)
  // The remaining 15 rows come at a later time that flushing promises does not reach, so the test
  // polls for them.
  await vi.waitFor(() => expect(list.findAll('[data-row]').length).toBe(25))
})

test('only truncated text has a tooltip', async () => {
  const cell = table().find('tbody td')
  const titleAt = async (scrollWidth: number) => {
    // The test environment does no layout, so the widths are set by hand. `configurable` lets the
    // second call define them again.
    Object.defineProperty(cell.element, 'clientWidth', { value: 100, configurable: true })
    Object.defineProperty(cell.element, 'scrollWidth', { value: scrollWidth, configurable: true })
    await cell.trigger('mouseover')
    return cell.attributes('title')
  }
  // The calls run in order on the same cell: 200 in a width of 100 sets the tooltip, and the
  // second call has to remove it again.
  expect([await titleAt(200), await titleAt(0)]).toEqual(['김영자', undefined])
})
