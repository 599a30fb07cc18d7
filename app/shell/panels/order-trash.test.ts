// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $format, dialogRequests, settleDialog, startSession } from '@/core'
import ClaimHistoryFloatingPanel from './ClaimHistoryFloatingPanel.vue'
import OrderTrashFloatingPanel from './OrderTrashFloatingPanel.vue'

// Panels left mounted would still be there in the next test.
enableAutoUnmount(afterEach)

const ok = (data: object) => ({ success: true, status: 200, data })
const refused = { success: false, status: 409, error: 'x', data: { success: false } }
/**
 * State of the fake server, reset before each test: `trash` holds the order numbers in the trash,
 * `refusing` those whose restore or deletion is refused, and `listed` set to false makes loading
 * the list fail.
 */
let trash: number[]
let refusing: number[]
let listed: boolean
/** Failures listed in the last message. */
let failures: string[]

beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The queue is shared by the whole module, so it is emptied in place; otherwise a dialog left by
  // one test would remain for the next.
  dialogRequests.splice(0)
  trash = [1, 2, 3]
  refusing = []
  listed = true
  window.DesktopBridge = {
    isDesktop: true,
    updateBranchId: () => {},
    protectSecrets: async () => [],
    apiRequest: async (_: string, url: string) => {
      // The last part of the path selects the answer: a number means an action on that order,
      // while a name such as "orderTrash" gives NaN and means the list. The method is ignored, so
      // restoring and deleting both remove the order.
      const num = Number(new URL(url).pathname.split('/').at(-1))
      if (!num && !listed) return refused
      if (!num) {
        const data = trash.map((one) => ({ num: one, order_name: `고객 ${one}`, orderdate: '2026-05-01' }))
        // The count stays 120 whatever `trash` holds, which lets the tests tell it apart from the
        // number of rows.
        return ok({ success: true, data, trashCount: 120 })
      }
      if (refusing.includes(num)) return refused
      trash = trash.filter((one) => one !== num)
      return ok({ success: true })
    },
  } as never
  await startSession('t', { id: 'kim', company_key: 7 })
})

/**
 * Mounts the panel on a page where it shows no button, then moves to the order page. The badge
 * must show the count before the panel is opened, and 120 is cut to "99+".
 */
async function openPanel() {
  const page = { render: () => null }
  const routes = ['/order', '/claim'].map((path) => ({ path, component: page }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/claim')
  const panel = mount(OrderTrashFloatingPanel, { global: { plugins: [router], mocks: { $format } } })
  expect(panel.find('button').exists()).toBe(false)
  await router.push('/order')
  await flushPromises()
  expect(panel.find('.FloatingBadge').text()).toBe('99+')
  await panel.find('.FloatingActionBtn').trigger('click')
  await flushPromises()
  return panel
}

/** Answers the open dialog and returns its text. */
async function answer(reply?: 'ok') {
  const request = dialogRequests.at(-1) as any
  settleDialog(request.id, reply)
  await flushPromises()
  if (request.options.text) return request.options.text
  // Result messages are HTML: the first element is the summary, and the elements after it name one
  // failure each.
  const told = document.createElement('div')
  told.innerHTML = request.options.html
  failures = [...told.children].slice(1).map(({ textContent }) => textContent!)
  return `${request.title}: ${told.firstElementChild!.textContent}`
}

test('selected orders are restored one by one, and the order list is notified', async () => {
  const told = vi.fn()
  addEventListener('refresh-order-list', told)
  // Of the three selected orders, 1 and 3 succeed and 2 fails in between, so the run must go on
  // after a refusal.
  refusing = [2]
  const panel = await openPanel()
  expect(panel.text()).toContain('휴지통 (120건)')
  for (const box of panel.findAll('.TrashCard input')) await box.setValue(true)
  expect(panel.find<HTMLInputElement>('.SelectAll input').element.checked).toBe(true)

  await panel.findAll('.ActionBar button')[0].trigger('click')
  expect(await answer('ok')).toBe('선택한 3건의 주문서를 복원하시겠습니까?')
  expect(await answer()).toBe('복원 완료: 2건의 주문서가 복원되었습니다. (1건 실패)')
  expect(failures).toEqual([expect.stringContaining('고객 2: ')])
  expect(told).toHaveBeenCalledOnce()
  // After the reload only the refused order is left, and it is no longer selected.
  expect(panel.find('.SelectAll').text()).toBe('전체 선택 (0/1)')
})

test('orders that cannot be deleted stay, with an error message', async () => {
  refusing = [1, 2, 3]
  const panel = await openPanel()
  await panel.find('.SelectAll input').setValue(true)
  await panel.findAll('.ActionBar button')[1].trigger('click')
  expect(await answer('ok')).toContain('이 작업은 되돌릴 수 없습니다.')
  // With no success at all, the title reports a failure instead of a completed deletion with 0
  // orders.
  expect(await answer()).toBe('삭제 실패: 주문서 영구 삭제 중 오류가 발생했습니다.')
  expect(panel.findAll('.TrashCard')).toHaveLength(3)
})

test('only one of the two panels is open at a time', async () => {
  const trash = await openPanel()
  const { $router } = trash.vm
  // Both panels get the same router, so both are on the order page, where their buttons are
  // visible.
  const history = mount(ClaimHistoryFloatingPanel, { global: { plugins: [$router], mocks: { $format } } })
  const isOpen = () => [trash, history].map((panel) => panel.find('.FloatingPanel').exists())
  await history.find('.FloatingActionBtn').trigger('click')
  expect(isOpen()).toEqual([false, true])
  await trash.find('.FloatingActionBtn').trigger('click')
  expect(isOpen()).toEqual([true, false])
})

test('a trash that failed to load does not look empty', async () => {
  trash = []
  const panel = await openPanel()
  expect(panel.text()).toContain('휴지통이 비어있습니다')
  // From here the list request is refused. The event makes the open panel load again, and the
  // error must replace the text for an empty trash.
  listed = false
  dispatchEvent(new Event('refresh-order-trash'))
  await flushPromises()
  expect(panel.text()).toContain('불러오지 못했습니다')
  listed = true
  // The button in the error message loads again, which now succeeds.
  await panel.find('.StateBlock button').trigger('click')
  await flushPromises()
  expect(panel.text()).toContain('휴지통이 비어있습니다')
})
