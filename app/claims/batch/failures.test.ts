// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { $dialog } from '@/core'
import { failureList } from '@/testing/failure-list'
import { fakeServer } from '@/testing/fake-server'
import { removeDiabetesFailures } from '../diabetes/board/failure-records'
import { claimFailures, claimLog } from '../run/claim-log'
import FailureLog from './FailureLog.vue'
import { removeFailures } from './failures'

/**
 * One list serves every test here: `log.answers` plays the server, and `log.stored` shows what is
 * left on it, so it is emptied before each test.
 */
const log = failureList()
const question = vi.spyOn($dialog, 'confirm')
beforeEach(() => {
  log.stored.length = 0
  localStorage.clear()
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  fakeServer(log.answers)
})
afterEach(() => void question.mockReset())

test.each([
  ['oxygen', removeFailures],
  ['diabetes', removeDiabetesFailures],
] as const)('claims that the insurer may have stay in the log of %s', async (kind, remove) => {
  // Only the first entry leaves open whether the insurer has the claim. Deleting all therefore
  // goes from two entries to one, a declined question leaves that one, and only "ok" on a single
  // deletion brings the list to zero.
  log.add({ failure_reason: `[${kind}-claim 1] 접수 여부 모름` })
  log.add({ failure_reason: `[${kind}-claim 2] 자격이 없습니다` })
  await claimLog.load(kind)
  question.mockResolvedValue('ok')
  await remove(claimFailures[kind], true)
  expect(log.stored).toMatchObject([{ failure_reason: `[${kind}-claim 1] 접수 여부 모름` }])
  question.mockResolvedValue(null)
  await remove(claimFailures[kind], false)
  expect(log.stored).toHaveLength(1)
  question.mockResolvedValue('ok')
  await remove(claimFailures[kind], false)
  expect(log.stored).toEqual([])
})

test('the list shows failures on other computers when it is opened', async () => {
  const page = document.createElement('div')
  const list = { render: () => h(FailureLog, { kind: 'oxygen', entries: claimFailures.oxygen }) }
  log.add({ failure_reason: '[oxygen-claim 1] 접수 여부 모름', patient_name: '김하늘' })
  createApp(list).mount(page)
  // The entry exists only on the fake server and the test never calls `claimLog.load`, so the name
  // can appear only if opening the list loads it. Loading takes time, hence the wait.
  await vi.waitFor(() => expect(page.textContent).toContain('김하늘'))
})
