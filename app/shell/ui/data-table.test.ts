// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { h } from 'vue'
import DataTable from './DataTable.vue'

const rows = [
  { id: 1, name: '김영자', price: 120000 },
  { id: 2, name: '<b>이춘식</b>', price: 0 },
  { id: 3, name: '박말순', price: null },
]
const columns = [
  { key: 'name', label: '고객명', sort: true },
  { key: 'price', label: '금액' },
]
const table = (props: Record<string, unknown> = {}, slots = {}) =>
  mount(DataTable as any, { props: { columns, rows, rowKey: 'id', ...props }, slots })

test('cells are text, numbers are grouped, a slot draws its own column', () => {
  const price = ({ value }: { value: number | null }) => h('i', value === null ? '미정' : `${value}원`)
  expect(table().text()).toContain('<b>이춘식</b>')
  expect(table().text()).toContain('120,000')
  expect(
    table({}, { price })
      .findAll('i')
      .map((cell) => cell.text()),
  ).toEqual(['120000원', '0원', '미정'])
})

test('select all covers the rows shown and keeps ticks from elsewhere', async () => {
  const list = table({ selected: [9, 1], selectable: (row: { id: number }) => row.id !== 2 })
  const [all, ...boxes] = list.findAll<HTMLInputElement>('input')
  expect([all.element.indeterminate, boxes[1].element.disabled]).toEqual([true, true])
  await all.trigger('change')
  await list.setProps({ selected: [9, 1, 3] })
  await all.trigger('change')
  await boxes[0].trigger('change')
  expect(list.emitted('update:selected')).toEqual([[[9, 1, 3]], [[9]], [[9, 3]]])
})

test('a row opens by click and by Enter, but not by its own controls', async () => {
  const open = vi.fn()
  const list = table({ onRowClick: open, selected: [] }, { 'row-actions': () => h('button', '삭제') })
  const row = list.findAll('tbody tr')[0]
  await row.find('button').trigger('click')
  await row.find('input').trigger('click')
  expect(open).not.toHaveBeenCalled()
  await row.find('td:nth-child(2)').trigger('click')
  await row.trigger('keydown', { key: 'Enter' })
  await row.trigger('keydown', { key: ' ' })
  expect(open.mock.calls.map(([opened]) => opened)).toEqual([rows[0], rows[0]])
  expect(list.emitted('update:selected')).toEqual([[[1]]])
})

test('an empty list says why', async () => {
  const retry = vi.fn()
  const list = table({ rows: [], emptyText: '주문이 없습니다.' })
  expect(list.text()).toContain('주문이 없습니다.')
  await list.setProps({ loading: true })
  expect(list.text()).not.toContain('주문이 없습니다.')
  await list.setProps({ loading: false, error: '서버가 응답하지 않습니다.', onRetry: retry })
  expect(list.text()).toContain('서버가 응답하지 않습니다.')
  await list.find('button:not(.SortButton)').trigger('click')
  expect(retry).toHaveBeenCalledOnce()
})

test('a text that is cut is told in full under the pointer, one that fits is not', async () => {
  const cell = table().find('tbody td')
  const titleAt = async (scrollWidth: number) => {
    Object.defineProperty(cell.element, 'scrollWidth', { value: scrollWidth, configurable: true })
    await cell.trigger('mouseover')
    return cell.attributes('title')
  }
  expect([await titleAt(200), await titleAt(0)]).toEqual(['김영자', undefined])
})
