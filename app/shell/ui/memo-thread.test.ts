// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import MemoThread from './MemoThread.vue'

// Unmounts the thread after each test, which also takes it out of `document.body`.
enableAutoUnmount(afterEach)

test('an edited memo stays open until it is saved', async () => {
  // The first save is turned down and later ones succeed, so the first Enter must leave the field
  // open and the second must close it.
  const onEdit = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true)
  const entries = [{ key: 1, text: '전화함' }]
  // Attached to the document because a detached field could not become `document.activeElement`.
  const thread = mount(MemoThread, {
    props: { entries, canEdit: true, onEdit },
    attachTo: document.body,
  })
  await thread.get('[title="수정"]').trigger('click')
  const field = thread.get('[aria-label="메모 수정"]')
  expect(document.activeElement).toBe(field.element)
  await field.setValue('다시 전화함')
  await field.trigger('keydown', { key: 'Enter' })
  await vi.waitFor(() => expect(onEdit).toHaveBeenLastCalledWith(entries[0], '다시 전화함'))
  expect(thread.find('[aria-label="메모 수정"]').exists()).toBe(true)
  await field.trigger('keydown', { key: 'Enter' })
  await vi.waitFor(() => expect(thread.find('[aria-label="메모 수정"]').exists()).toBe(false))
})
