/*
 * Follows the replacement of a device step by step: collecting it from the other patient, swapping
 * it into the order, then updating the claims. The variables below are the state of the fake
 * server, read at each request, so a test can change them between opening and replacing, or
 * between two attempts. Results are judged by the POST requests in their order, the dialogs shown
 * and the news given to the caller.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { $dialog } from '@/core'
import type { OrderLine } from '@/core/order/line'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { useReplacement } from './useReplacement'

/** The wanted device, which another patient has. */
let device: { is_rented: boolean; rental_id: number | null; [field: string]: unknown }
/**
 * An error set here is thrown at each call of its step until the test removes it.
 */
let faults: Partial<Record<'return' | 'swap' | 'claims', Error>>
let asked: ReturnType<typeof fakeServer>
/** Device numbers of the order. */
let held: string[]
let order: object
const news = vi.fn()
/**
 * Title and HTML of each alert so far, in order.
 */
const said = () => vi.mocked($dialog.alert).mock.calls.map(([, title, , options]) => [title, options?.html])
/**
 * Only the requests that change something; reads are left out.
 */
const sent = () => asked.map(([on]) => on).filter((on) => on.startsWith('POST'))
let scope = effectScope()

const line = (kind: string, barcode: string) =>
  ({
    trade: '대여',
    quantity: 1,
    units: [{ barcode }],
    item: { num: 1_000_001, category: '', subcategory: '산소발생기', kind, name: 'P2', barcode: '' },
  }) as unknown as OrderLine

/**
 * Order 7 holds a portable and an at-home device, and P-2 is chosen to replace the first. With a
 * null rentalId it is an order without a rental.
 */
async function open(rentalId: number | null = 7) {
  const existingProducts = [line('휴대용', 'P-1'), line('가정용', 'H-1')]
  const swap = scope.run(() => useReplacement({ orderId: 7, rentalId, existingProducts }, news))!
  // The candidates must have arrived before a typed number can be matched with one of them.
  await flushPromises()
  swap.pickTyped('P-2')
  swap.returnEntry.reason = '고장'
  return swap
}

beforeEach(() => {
  vi.restoreAllMocks()
  news.mockReset()
  vi.spyOn($dialog, 'alert').mockResolvedValue()
  vi.spyOn($dialog, 'confirm').mockResolvedValue('ok')
  device = { is_rented: true, rental_id: 8, order_id: 8, rental_device_count: 1, oxy_rental_name: '<김>' }
  faults = {}
  ;[held, order] = [['P-1', 'H-1'], { num: 7 }]
  scope = effectScope()
  // A fault is thrown before the state changes, so the server looks untouched. For a lost
  // response, the test itself sets the state that the server would have reached.
  const step = (name: keyof typeof faults, done: () => void) => () => {
    if (faults[name]) throw faults[name]
    done()
  }
  asked = fakeServer({
    'GET /companyMember/:companykey': () => ({ data: [] }),
    'GET /getReplaceableOxygens': () => ({
      data: [{ oxy_num: 5, oxy_number: 'P-2', product_id: 9, ...device }],
    }),
    'GET /orderDetail/:id': () => ({
      order: order as never,
      products: held.map((bcode, id) => ({
        id,
        name1: '산소발생기',
        selected_target: '대여',
        quantity: 1,
        options: { bcode },
      })),
    }),
    'POST /stopRental': step('return', () => (device = { is_rented: false, rental_id: null })),
    'POST /replaceOxygenItem': step('swap', () => {}),
    'POST /oxygenClaimData/updateOxygenNumber': step('claims', () => {}),
    'GET /thebill/returnTermination': () => ({ data: {} }),
  })
})
afterEach(() => scope.stop())

test('a device of another patient is collected first, then moved to the rental and its claims', async () => {
  const swap = await open()
  expect(await swap.replace()).toBe(true)
  // Rental 8 is stopped before P-2 enters order 7, and the claims follow last, under the old
  // number.
  expect(asked.filter(([on]) => on.startsWith('POST'))).toMatchObject([
    ['POST /stopRental', { orderId: 8, rentalId: 8, returnReason: '고장' }],
    ['POST /replaceOxygenItem', { order_id: 7, old_barcode: 'P-1', new_barcode: 'P-2', new_product_id: 9 }],
    ['POST /oxygenClaimData/updateOxygenNumber', { oldOxyNumber: 'P-1', oxygenType: 'mobile' }],
  ])
  // The bank transfers checked are those of order 8, whose device was taken, not those of order 7.
  expect(asked).toContainEqual(['GET /thebill/returnTermination', expect.objectContaining({ orderId: 8 })])
  expect(news).toHaveBeenCalledExactlyOnceWith({
    replaced: true,
    oldBarcode: 'P-1',
    newBarcode: 'P-2',
    returnedFrom: '<김>',
  })
  // The caller gets the raw name, the dialog an escaped one, as it is shown as HTML.
  expect(said()).toEqual([['교체 완료', expect.stringContaining('&lt;김&gt;님의 P-2를 회수하고')]])
})

test('after a refused return nothing is replaced', async () => {
  // This refusal comes with status 200, and it still has to stop the replacement.
  faults.return = refusal(200, '이미 회수된 대여입니다.')
  expect(await (await open()).replace()).toBe(false)
  expect(sent()).toEqual(['POST /stopRental'])
  expect(said()).toEqual([['회수 실패', '이미 회수된 대여입니다. 교체는 진행하지 않았습니다.']])
  expect(news).not.toHaveBeenCalled()
})

test('after a failed replacement, the next attempt does not return the device again', async () => {
  faults.swap = refusal(409, '재고가 없습니다.')
  const swap = await open()
  expect(await swap.replace()).toBe(false)
  expect(said()).toEqual([['교체 실패', '&lt;김&gt;님 회수는 완료됐습니다. 재고가 없습니다.']])
  // The caller hears of the failed attempt because the return has already changed the other
  // patient's rental.
  expect(news).toHaveBeenCalledExactlyOnceWith({ replaced: false, returnedFrom: '<김>' })
  // The swap works now and the claims fail, which does not turn the replacement into a failure.
  faults = { claims: refusal(500) }
  // needsReturn is read before the second attempt starts, so it shows what the first one left
  // behind.
  expect([swap.needsReturn, await swap.replace()]).toEqual([false, true])
  expect(sent().filter((on) => on === 'POST /stopRental')).toHaveLength(1)
})

test('a device that was rented out since the list was read must be returned first', async () => {
  // The list is read while the device is free, so no reason is needed at first; the change below
  // is only found when replacing.
  device = { is_rented: false, rental_id: null }
  const swap = await open()
  swap.returnEntry.reason = ''
  device = { is_rented: true, rental_id: 9, oxy_rental_name: '이웃', rental_device_count: 2 }
  expect(await swap.replace()).toBe(false)
  expect([said()[0][0], swap.needsReturn, sent()]).toEqual(['회수 정보 확인', true, []])
})

test('choosing a device of another kind discards the selected replacement', async () => {
  const swap = await open()
  // The second device is an at-home one, so the portable P-2 no longer fits and a new list is
  // requested, without the devices of rental 7.
  swap.selectOld(swap.devices[1])
  await flushPromises()
  expect([swap.to, swap.canReplace]).toEqual([undefined, false])
  expect(asked.at(-1)).toMatchObject(['GET /getReplaceableOxygens', { kind: '가정용', excludeRentalId: 7 }])
})

test('an order without a rental sends nothing', async () => {
  expect(await (await open(null)).replace()).toBe(false)
  expect([said()[0][0], sent()]).toEqual(['교체할 수 없습니다', []])
})

test.each([
  ['swapped the device', () => (held = ['N-1', 'H-1']), '지금 기기: N-1, H-1'],
  ['cancelled the order', () => (order = { num: 7, is_canceled: 1 }), '주문서를 취소했습니다'],
])('a colleague has %s meanwhile: the other patient keeps theirs', async (_, meanwhile, reason) => {
  const swap = await open()
  meanwhile()
  // No POST at all: the order is read again before the return, as a device collected for nothing
  // would be missing at the other patient's.
  expect([await swap.replace(), sent()]).toEqual([false, []])
  expect(said()).toEqual([['교체할 수 없습니다', expect.stringContaining(reason)]])
})

test('a return that was executed without a response counts: the bank transfers of its patient are checked', async () => {
  const swap = await open()
  faults.return = networkError()
  expect([await swap.replace(), asked.some(([on]) => on === 'GET /thebill/returnTermination')]).toEqual([
    false,
    false,
  ])
  // The first return did reach the server. Its fault stays set, so the second attempt can only
  // succeed by not sending the return again.
  device = { is_rented: false, rental_id: null }
  expect(await swap.replace()).toBe(true)
  // The device no longer names any order, so order 8 must have been remembered from the first
  // attempt.
  expect(asked).toContainEqual(['GET /thebill/returnTermination', expect.objectContaining({ orderId: 8 })])
  expect(news).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ returnedFrom: '<김>' }))
})

test('a swap whose response was lost is finished by the next try, claims included', async () => {
  device = { is_rented: false, rental_id: null }
  const swap = await open()
  faults.swap = networkError()
  expect(await swap.replace()).toBe(false)
  // The server has executed it: the device is no candidate for its own rental.
  held = ['P-2', 'H-1']
  // The swap fault is still set, so success means that the swap was not repeated: P-2 among the
  // devices of the order proves it was made.
  expect(await swap.replace()).toBe(true)
  expect(sent().at(-1)).toBe('POST /oxygenClaimData/updateOxygenNumber')
  // The first attempt returned nothing and replaced nothing for certain, so it gave no news.
  expect(news).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ replaced: true, newBarcode: 'P-2' }))
})
