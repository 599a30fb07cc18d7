/*
 * Tests that a new order is stored once, with the latest input, when responses get lost, servers
 * are slow or colleagues change the order meanwhile. A fake server keeps orders and trash in
 * arrays, and `answer` decides what happens to the next request. Most tests send a submission that
 * fails, change the stored data as a colleague would, and send the same submission again. They
 * then check the stored orders and which questions the user was asked.
 */
import { beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import type { OrderRecord } from '@bridge/server'
import { $dialog } from '@/core'
import { fakeServer, networkError, refusal } from '@/testing/fake-server'
import { newSubmission, StillProcessingError, storeNewOrder, type OrderSubmission } from './store-new-order'

/** A mock server that can lose its responses. `keepsKeys`: it stores the keys of orders. */
let stored: Record<string, any>[]
let trash: Record<string, any>[]
let keepsKeys: boolean
/**
 * "lost" stores the order before the connection fails, "lost with the order" does not store it,
 * and "late" is a gateway timeout with the order not stored yet.
 */
let answer: 'given' | 'lost' | 'lost with the order' | 'late'
/**
 * Not reset before each test: the tested module remembers the numbers of orders it has stored and
 * skips them when it searches. Tests that expect fixed numbers set it to 0 themselves.
 */
let lastNumber = 0
let question: MockInstance<typeof $dialog.confirm>
/**
 * Server times are Korean local time without a zone, nine hours ahead of UTC. The clock set below,
 * 05:00 UTC, gives "2026-03-02 14:00:00".
 */
const now = () => new Date(Date.now() + 9 * 3_600_000).toISOString().slice(0, 19).replace('T', ' ')

/**
 * A known key returns the existing order unchanged, so newer input reaches it only through a later
 * update.
 */
function store({ order_key, ...order }: Record<string, any>) {
  const known = keepsKeys && stored.find((one) => one.order_key === order_key)
  if (known) return { orderId: known.num, existing: true }
  // The gateway has passed the request on.
  if (answer === 'late') throw refusal(504, '')
  if (answer !== 'lost with the order')
    stored.push({ num: ++lastNumber, created_at: now(), ...order, ...(keepsKeys && { order_key }) })
  if (answer !== 'given') throw networkError()
  return { orderId: lastNumber }
}

beforeEach(() => {
  // The search compares creation and deletion times with the time of sending, so the clock must
  // stand still until a test advances it.
  vi.useFakeTimers({ now: new Date('2026-03-02T05:00:00Z') })
  ;[stored, trash, keepsKeys, answer] = [[], [], true, 'given']
  fakeServer({
    'POST /order': store,
    'PUT /order/:id': ({ id, orderdate, ...order }) =>
      void Object.assign(
        stored.find(({ num }) => num === Number(id))!,
        order,
        orderdate && { orderdate },
      ),
    'GET /orders': ({ search = '', sdate }) => {
      // The defaults stand in for fields that a row lacks. Days are compared without dashes, the
      // form in which the search sends them.
      const isFound = ({ name = '', number = '', phone1 = '', orderdate = '' }) =>
        [name, number, phone1].some((text) => text.includes(search)) &&
        (!sdate || orderdate.replaceAll('-', '') === sdate)
      return { orders: stored.filter(isFound) } as any
    },
    'GET /orderDetail/:id': ({ id }) => {
      const order = stored.find(({ num }) => num === Number(id))
      if (!order) throw refusal(404)
      return { order, products: order.products }
    },
    'GET /orderTrash': () => ({ data: trash }) as any,
    'PUT /orderRestore/:id': () => void stored.push(...trash.splice(0)),
  })
  // Unless a test sets another answer, a question counts as canceled.
  question = vi.spyOn($dialog, 'confirm').mockResolvedValue(null)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const line = { id: 1_000_001, quantity: 2, buyprice: 500, rentprice: null, options: { bcode: ['880'] } }
const order = (fields: object = {}) =>
  ({
    orderdate: '2026-03-02',
    name: '매장',
    number: '',
    phone1: '',
    rental_type: '',
    member_id: 'staff',
    products: [line],
    comment: '',
    ...fields,
  }) as unknown as OrderRecord
/**
 * With no draft lines, the renewal of set item numbers ends at once, without a request.
 */
const send = (submission: OrderSubmission, fields?: object) =>
  storeNewOrder(order(fields), submission, async () => {}, [])

test.each([true, false])(
  'after a lost response the order is stored once, with the latest input (keys: %s)',
  async (keys) => {
    keepsKeys = keys
    answer = 'lost'
    const submission = newSubmission()
    await expect(send(submission)).rejects.toThrow()
    answer = 'given'
    // The retry finds the order by its key or, without keys, by equal content, author and time.
    // The new comment then goes into an update.
    expect(await send(submission, { comment: '문 앞' })).toMatchObject({ orderId: lastNumber })
    expect(stored).toMatchObject([{ comment: '문 앞' }])
    // Nothing was typed since, so no update is sent and the reply holds just the number.
    expect(await send(submission, { comment: '문 앞' })).toEqual({ orderId: lastNumber })
    expect(question).not.toHaveBeenCalled()
  },
)

test('an order that did not arrive is sent again, even if a colleague has stored an equal one', async () => {
  const colleague = { ...order({ member_id: 'other' }), num: ++lastNumber, created_at: now() }
  for (const keys of [true, false]) {
    keepsKeys = keys
    // A null `order_key` still shows that this server stores keys, so a search without a match
    // proves that the order is missing. Without keys, the different author rules the colleague's
    // order out.
    stored = [keys ? { ...colleague, order_key: null } : colleague]
    const submission = newSubmission()
    answer = 'lost with the order'
    await expect(send(submission)).rejects.toThrow()
    answer = 'given'
    await send(submission)
    expect(stored).toHaveLength(2)
  }
  expect(question).not.toHaveBeenCalled()
})

test('a first request that arrives after the second was prepared does not replace newer input', async () => {
  answer = 'lost with the order'
  const submission = newSubmission()
  // This row tells the search that the server stores keys; it is not the order in question.
  stored = [{ num: ++lastNumber, order_key: null }]
  await expect(send(submission)).rejects.toThrow()
  answer = 'given'
  // `keep` runs after the search and before the request, so the first request arrives exactly in
  // between. The second one then gets `existing` and must update the order with the new comment.
  const keep = async () => void store({ ...order(), order_key: submission.key })
  await storeNewOrder(order({ comment: '새로' }), submission, keep, [])
  expect(stored.slice(1)).toMatchObject([{ comment: '새로' }])
})

test.each<['ok' | 'other' | null, number, boolean]>([
  ['ok', 1, true],
  ['other', 2, true],
  [null, 1, false],
])('an older, similar order is used only after a confirmation: %s', async (press, orders, isStored) => {
  keepsKeys = false
  question.mockResolvedValue(press)
  // Created almost five hours before the request, so it cannot count as certain despite equal
  // content and author.
  stored = [{ ...order(), num: ++lastNumber, created_at: '2026-03-02 09:10:00' }]
  const submission = newSubmission()
  answer = 'lost with the order'
  await expect(send(submission)).rejects.toThrow()
  answer = 'given'
  expect((await send(submission)) !== null).toBe(isStored)
  expect(question.mock.calls[0][0].html).toContain('2026-03-02 09:10')
  expect(stored).toHaveLength(orders)
})

test('a slow server gets an order again only after the timeout', async () => {
  keepsKeys = false
  answer = 'lost with the order'
  // Built by hand so that `isCutShort` stays false: an order whose connection broke at once would
  // be sent again without waiting.
  const submission = { ...newSubmission(), sent: order(), sentAt: Date.now() }
  await expect(send(submission)).rejects.toThrow(StillProcessingError)
  // This also applies after the user has rejected a similar order.
  stored = [{ ...order({ member_id: 'other', comment: '택배' }), num: ++lastNumber, created_at: now() }]
  // The colleague's order is new but has another comment, so the user is asked. Answering "other"
  // rules out that order only, not a late arrival.
  question.mockResolvedValueOnce('other')
  await expect(send(submission)).rejects.toThrow(StillProcessingError)
  stored = []
  // Now the request is older than its lifetime and can no longer be carried out.
  vi.advanceTimersByTime(121_000)
  answer = 'given'
  await send(submission)
  expect(stored).toHaveLength(1)
})

test('after a gateway timeout an order is not sent again while the server may still store it', async () => {
  keepsKeys = false
  answer = 'late'
  const submission = newSubmission()
  await expect(send(submission)).rejects.toThrow()
  answer = 'given'
  // A 504 says nothing about the order itself, unlike a connection that breaks at once, so the
  // retry has to wait.
  await expect(send(submission)).rejects.toThrow(StillProcessingError)
  expect(stored).toHaveLength(0)
})

test('after a refusal no order is searched for', async () => {
  fakeServer({
    'POST /order': () => {
      throw refusal(409)
    },
  })
  const submission = newSubmission()
  await expect(send(submission)).rejects.toThrow()
  // A refusal is a definite outcome. With `sent` cleared, the next attempt skips the search.
  expect(submission.sent).toBeNull()
})

test('after a lost response the corrections of a colleague stay, or the user decides', async () => {
  answer = 'lost'
  const submission = newSubmission()
  await expect(send(submission)).rejects.toThrow()
  Object.assign(stored[0], { phone1: '01011112222', products: [{ ...line, quantity: 3 }] })
  // Only the guardian's name differs from the last request, so the merge leaves the colleague's
  // phone and quantity alone.
  await send(submission, { guardname: '김별' })
  expect(stored).toMatchObject([{ phone1: '01011112222', guardname: '김별', products: [{ quantity: 3 }] }])
  expect(question).not.toHaveBeenCalled()

  // Now both sides have changed the phone and the products since that request. The question shows
  // both versions, and its default answer cancels the save.
  const lines = [{ ...line, buyprice: 700 }]
  expect(await send(submission, { guardname: '김별', phone1: '01033334444', products: lines })).toBeNull()
  expect(question.mock.lastCall![0].html).toMatch(/연락처1.*1111-2222.*3333-4444.*품목.*3개.*2개/)
  expect(stored[0].phone1).toBe('01011112222')
})

// `known` holds what was sent besides the name, so that one search still finds the order after the
// correction. In the last case, only the number is left to match.
test.each<[string, facts: object, known?: object]>([
  ['phone', { phone1: '01011112222' }],
  ['number', { number: 'L0000000005' }],
  ['quantity', { products: [{ ...line, quantity: 3, rentprice: 0 }] }],
  ['day', { orderdate: '2026-02-27' }],
  ['name and day', { name: '김하눌', orderdate: '2026-02-27' }, { number: 'L0000000001' }],
])(
  'after a lost response the order is not stored twice if a colleague has corrected its %s',
  async (_, facts, known = { phone1: '01099998888' }) => {
    keepsKeys = false
    answer = 'lost'
    const submission = newSubmission()
    await expect(send(submission, known)).rejects.toThrow()
    Object.assign(stored[0], facts, { member_id: 'other' })
    // A colleague's order for a customer of the same name.
    stored.push({ ...order({ member_id: 'other', comment: '택배' }), num: ++lastNumber, created_at: now() })
    answer = 'given'
    // Candidates come newest first: the colleague's own order is rejected, then the corrected one
    // is accepted.
    question.mockResolvedValueOnce('other').mockResolvedValueOnce('ok')
    await send(submission, { ...known, guardname: '김별' })
    expect(stored).toMatchObject([{ ...facts, guardname: '김별' }, { comment: '택배' }])
    expect(stored).toHaveLength(2)
  },
)

// The first press answers whether the deleted order is the one sent, the second whether to restore
// it or store a new one. Number 1 in the result means restored, 2 means stored anew.
test.each<[keys: boolean, presses: ('ok' | 'other' | null)[], orders: object[]]>([
  [true, ['ok', 'ok'], [{ num: 1, comment: '새로' }]],
  [false, ['ok', 'ok'], [{ num: 1, comment: '새로' }]],
  [true, ['ok', 'other'], [{ num: 2, comment: '새로' }]],
  [true, ['other'], [{ num: 2, comment: '새로' }]],
  [false, [null], []],
])(
  'after a lost response the user decides about an order that a colleague has deleted (keys: %s): %s',
  async (keys, presses, orders) => {
    ;[keepsKeys, answer, lastNumber] = [keys, 'lost', 0]
    const submission = newSubmission()
    await expect(send(submission)).rejects.toThrow()
    const [removed] = stored.splice(0)
    const deleted = {
      order_name: removed.name,
      order_type: '구입',
      product_names: '마스크',
      deleted_at: now(),
    }
    // An order that was deleted earlier is another one.
    trash = [
      { ...removed, ...deleted },
      { ...deleted, num: 90, deleted_at: '2026-03-01 10:00:00' },
    ]
    answer = 'given'
    for (const press of presses) question.mockResolvedValueOnce(press)
    expect((await send(submission, { comment: '새로' })) !== null).toBe(presses[0] !== null)
    // The fake restore empties the whole trash, so the unrelated order 90 can come back as well.
    expect(stored.filter(({ num }) => num !== 90)).toMatchObject(orders)
    // Also proves that no question was asked about order 90, which was deleted before this one was
    // sent.
    expect(question).toHaveBeenCalledTimes(presses.length)
  },
)

test.each<[string, 'ok' | 'other' | null, orders: object[]]>([
  ['trash', 'ok', [{ num: 1, comment: '새로' }]],
  ['trash', 'other', [{ num: 2, comment: '새로' }]],
  ['trash', null, []],
  ['nowhere', 'ok', [{ num: 2, comment: '새로' }]],
  ['nowhere', null, []],
  [
    'canceled',
    'ok',
    [
      { num: 1, comment: '' },
      { num: 2, comment: '새로' },
    ],
  ],
])(
  'a stored order that a colleague has removed (%s) is saved as the user decides: %s',
  async (place, press, orders) => {
    lastNumber = 0
    const submission = newSubmission()
    // This response arrives, so the submission knows its number. The next send looks that order up
    // directly instead of searching.
    await send(submission)
    // A canceled order stays in the list, so saving anew leaves two orders.
    if (place === 'canceled') stored[0].is_canceled = 1
    else {
      const [removed] = stored.splice(0)
      if (place === 'trash') trash = [removed]
    }
    question.mockResolvedValue(press)
    expect((await send(submission, { comment: '새로' })) !== null).toBe(press !== null)
    expect(stored).toMatchObject(orders)
    expect(stored).toHaveLength(orders.length)
    expect(question).toHaveBeenCalledOnce()
  },
)
