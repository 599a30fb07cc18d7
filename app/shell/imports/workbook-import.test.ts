// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { $dialog, $globalState } from '@/core'
import { networkError, refusal } from '@/testing/fake-server'
import { saveTemplate } from './transfer'
import WorkbookImport from './WorkbookImport.vue'

const none = { rowsProcessed: 0, rowsFailed: 0 }

test.each<[string, () => object, title: string, reloads: number]>([
  ['all rows are duplicates', () => ({ ...none, rowsSkipped: 3 }), '고객 등록 완료', 1],
  ['every row is refused', () => ({ ...none, rowsFailed: 3 }), '고객 등록 실패', 1],
  ['the response is lost', () => Promise.reject(networkError()), '고객 일괄등록', 1],
  ['the file is refused', () => Promise.reject(refusal(400)), '고객 일괄등록', 0],
])('upload of a workbook: %s', async (_, answer, title, reloads) => {
  Object.assign($globalState, { company_key: 43 })
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const props = { show: true, what: '고객', send: async () => (await answer()) as typeof none }
  const wrapper = mount(WorkbookImport, { props, attachTo: document.body })
  await flushPromises()
  const chooser = document.querySelector<HTMLInputElement>('input[type=file]')!
  Object.defineProperty(chooser, 'files', { value: [new File(['x'], '고객.xlsx')] })
  chooser.dispatchEvent(new Event('change'))
  await flushPromises()
  expect(document.querySelector('[role=dialog]')?.textContent).toContain(title)
  expect(wrapper.emitted('imported')?.length ?? 0).toBe(reloads)
  wrapper.unmount()
})

test('an empty template is not saved', async () => {
  const alert = vi.spyOn($dialog, 'alert').mockResolvedValue()
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click')
  await saveTemplate({ label: '템플릿', fileName: '템플릿.xlsx', read: async () => new Blob() })
  expect(alert).toHaveBeenLastCalledWith('error', '다운로드 실패', '다운로드된 파일이 비어있습니다.')
  expect(click).not.toHaveBeenCalled()
})
