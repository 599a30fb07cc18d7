// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { dialogRequests, startSession } from '@/core'
import FeedbackNotification from './FeedbackNotification.vue'

enableAutoUnmount(afterEach)

/**
 * While true, the fake bridge reports a failure inside a reply that still has HTTP status 200.
 * Tests switch it between two presses.
 */
let refusing: boolean
beforeEach(async () => {
  refusing = false
  // Emptied in place because the array is shared; dialogRequests[0] is then the first dialog of
  // the current test.
  dialogRequests.splice(0)
  // Newest first, from 30 down to 19 March. Only entry 0 is read, which leaves 11 unread.
  const list = Array.from({ length: 12 }, (_, index) => ({
    id: index,
    manager: '박도윤',
    title: `요청 ${index}`,
    content: '확인 바랍니다.',
    createdAt: `2025-03-${30 - index}T10:00:00`,
    readStatus: index === 0 ? 1 : 0,
    orderId: 100 + index,
  }))
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: () => {},
    protectSecrets: async () => [],
    apiRequest: async (method: string) => ({
      success: true,
      status: 200,
      data: {
        status: refusing ? 'fail' : 'success',
        data: { success: true, data: method === 'get' ? list : {} },
      },
    }),
  } as never
  await startSession('t', { id: 'kim', company_key: 7 })
})

async function open() {
  const notice = mount(FeedbackNotification, { global: { stubs: { teleport: true } } })
  await flushPromises()
  await notice.find('.trigger').trigger('click')
  // Matches the whole text of a button and fails the test if there is none.
  const press = async (text: string) => {
    await notice
      .findAll('button')
      .find((one) => one.text() === text)!
      .trigger('click')
    await flushPromises()
  }
  return { notice, press, titles: () => notice.findAll('h3').map((one) => one.text()) }
}

test('the button shows the newest entry; the panel starts with the oldest and loads five more at a time', async () => {
  const { notice, press, titles } = await open()
  // The texts run together: 11 unread, the author, then the title of entry 0.
  expect(notice.find('.trigger').text()).toBe('11박도윤요청 0')
  expect(titles()).toEqual(['요청 11', '요청 10', '요청 9', '요청 8', '요청 7'])
  await press('과거순')
  expect(titles()[0]).toBe('요청 0')
  await press('더보기')
  await press('더보기')
  // The limit goes from 5 to 10 to 15, which covers the 12 entries, so the button disappears.
  expect([titles().length, notice.text().includes('더보기')]).toEqual([12, false])
})

test('a failed request is not shown as an empty list', async () => {
  refusing = true
  const { notice, press } = await open()
  expect(notice.text()).toContain('피드백을 불러오지 못했습니다.')
  refusing = false
  await press('다시 시도')
  expect(notice.find('.unread').text()).toBe('11')
})

// Starts from 11 unread. Marking one as done leaves 10, and reopening the only read one gives 12.
test.each([
  ['완료 표시', 'done', '10'],
  ['완료 취소', 'open again', '12'],
])('%s: %s only after the server has stored it', async (button, _, unread) => {
  const { notice, press } = await open()
  // Newest first brings entry 0 into the five visible ones; it is the only entry with a button to
  // reopen it.
  await press('과거순')
  refusing = true
  await press(button)
  expect([notice.find('.unread').text(), (dialogRequests[0] as any).title]).toEqual([
    '11',
    '오류가 발생했습니다.',
  ])
  refusing = false
  await press(button)
  expect(notice.find('.unread').text()).toBe(unread)
})
