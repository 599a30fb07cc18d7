// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { claimSteps } from '@/claims'
import ClaimProgress from './ClaimProgress.vue'

test('a double click advances a claim by one stage', () => {
  const steps = claimSteps('insurer', { stage: '환자등록', count: 1 })
  const guide = { tone: 'info', title: '', lines: [], badge: null }
  const one = { num: 1 }
  const facts = { kind: 'oxygen', claims: [one], current: one, movable: [one], nextOf: () => '위임내역등록' }
  const claim = { ...facts, steps, guide, advance: vi.fn() }
  const page = document.createElement('div')
  createApp(ClaimProgress, { claim }).mount(page)
  const button = page.querySelector('.UiButton')!
  // `detail` is the click count: browsers send a double click as one click with 1 and another with
  // 2. Both are dispatched without waiting in between, so the button must drop the second by
  // itself, not after a new rendering.
  for (const detail of [1, 2]) button.dispatchEvent(new MouseEvent('click', { detail }))
  expect(claim.advance).toHaveBeenCalledOnce()
})
