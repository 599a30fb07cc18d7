// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, nextTick, type App } from 'vue'
import AutomationValidationModal from './AutomationValidationModal.vue'

let app: App | undefined
afterEach(() => {
  app?.unmount()
  document.body.replaceChildren()
})

const found = (id: number, isBlocking = false) => ({
  patient: { id, name: `환자${id}` },
  step: '청구등록',
  issues: isBlocking ? [{ level: 'error', field: '', message: '취소된 주문서입니다', isBlocking }] : [],
  warnings: [],
})
test.each([
  ['leaves out patients with errors', [found(1)], '오류 제외 진행 (1명)'],
  ['sends all if there are none', [], '전체 진행 (1명)'],
  ['leaves out blocked claims', [found(1, true)], '전체 진행 (1명)'],
])('the primary button %s', async (_, errors, text) => {
  const onDone = vi.fn()
  app = createApp(AutomationValidationModal, {
    show: true,
    onDone,
    validationResult: { errors, warnings: [], passed: [found(2)] },
  })
  app.mount(document.body.appendChild(document.createElement('div')))
  await nextTick()
  const primary = [...document.querySelectorAll('.UiButton.primary')]
  expect(primary.map((button) => button.textContent?.trim())).toEqual([text])
  ;(primary[0] as HTMLElement).click()
  expect(onDone).toHaveBeenCalledWith({ continues: true, without: errors.map(({ patient }) => patient.id) })
})
