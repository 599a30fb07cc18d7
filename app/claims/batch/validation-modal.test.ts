// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import { createApp, nextTick, type App } from 'vue'
import AutomationValidationModal from './AutomationValidationModal.vue'

let app: App | undefined
afterEach(() => {
  app?.unmount()
  document.body.replaceChildren()
})

const found = (id: number) => ({
  patient: { id, name: `환자${id}` },
  step: '청구등록',
  issues: [],
  warnings: [],
})
test.each([
  ['leaves out patients with errors', [found(1)], '오류 제외 진행 (1명)'],
  ['sends all if there are none', [], '전체 진행 (1명)'],
])('the primary button %s', async (_, errors, text) => {
  app = createApp(AutomationValidationModal, {
    show: true,
    validationResult: { errors, warnings: [], passed: [found(2)] },
  })
  app.mount(document.body.appendChild(document.createElement('div')))
  await nextTick()
  const primary = [...document.querySelectorAll('.UiButton.primary')]
  expect(primary.map((button) => button.textContent?.trim())).toEqual([text])
})
