/*
 * Runs `useSubmission` against a fake server that logs requests by name and fails on demand, with
 * the dialogs mocked so that a test sets the user's answer beforehand. `formWith` builds a draft
 * of a simple sale, lets the test alter it and returns the submission. The tests then compare the
 * logged requests, the stored orders and the alerts. The log, the failures and the stored orders
 * are shared variables that are reset before each test.
 */
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { nextTick, reactive } from 'vue'
import { $dialog } from '@/core'
import { globalMessageSystem } from '@/core/dialogs/message-centre'
import { fakeServer, refusal } from '@/testing/fake-server'
import { itemOfStock, lineOfItem } from '@/core/order/line-sources'
import type { RentalType } from '@/core/order/order-record'
import { blankDraft, type OrderDraft } from './order-draft'
import { useSubmission } from './useSubmission'

/** Requests of a submission, depending on the user's answers and on failures. */
let asked: string[]
/**
 * Maps a request name to the status it fails with; 200 means a successful response whose body is a
 * page instead of the expected object.
 */
let failing: Record<string, number>
let registered: object | undefined
let orders: Record<string, unknown>[]
/** Runs while the server stores the order. */
let meanwhile: () => void
let alerts: MockInstance<typeof $dialog.alert>
let question: MockInstance<typeof $dialog.confirm>

beforeEach(() => {
  ;[asked, failing, orders, meanwhile] = [[], {}, [], () => {}]
  alerts = vi.spyOn($dialog, 'alert').mockResolvedValue()
  // For a new customer, 'other' orders without registering, 'ok' registers first and null gives
  // up.
  question = vi.spyOn($dialog, 'confirm').mockResolvedValue('other')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const answer =
    (path: string, reply: object = {}) =>
    (input: object) => {
      // The question mark separates the mere check from the registration at the same path. A
      // failure set for `checkAndRegisterRecipient` thus lets the check through, and only a real
      // registration ends up in `registered`.
      const name = path + ('checkOnly' in input ? '?' : '')
      asked.push(name)
      if (failing[name] === 200) return '<!doctype html>'
      if (failing[name]) throw refusal(failing[name], '')
      if (/^(checkAndR|r)egisterRecipient$/.test(name)) registered = input
      if (name === 'order') {
        orders.push({ ...input })
        // The order is already recorded but the reply not yet given, so an edit made here misses
        // the stored version.
        meanwhile()
      }
      return reply
    }
  fakeServer({
    'POST /checkAndRegisterRecipient': answer('checkAndRegisterRecipient', { exists: false }),
    'POST /registerRecipient': answer('registerRecipient'),
    'POST /order': answer('order', { orderId: 7 }),
    'GET /orderDetail/:id': () => ({ order: orders.at(-1), products: orders.at(-1)!.products }) as any,
    'PUT /order/:id': answer('order/7'),
    'POST /comment/:orderId': answer('comment'),
    'POST /diabetesClaimData': answer('diabetesClaimData'),
  })
})
afterEach(() => vi.restoreAllMocks())

/**
 * `change` runs last and can override the defaults. The client number '1' makes the submission
 * check for a new customer, and the item may be sold or rented, so a test can switch the trade of
 * its line.
 */
function formWith(change: (draft: OrderDraft) => void = () => {}) {
  const draft = reactive(blankDraft('2024-03-01', '한지우'))
  draft.store_products.push(lineOfItem(itemOfStock({ num: 1_000_001, target: '구입 또는 대여' })))
  Object.assign(draft.client_data_obj, { name: '김하늘', number: '1' })
  change(draft)
  const none = { useCGM: false, diabetesSummary: null, cgmCalculationResult: null, diabetesTotals: null }
  const onSaved = vi.fn()
  const submission = useSubmission({
    draft,
    onSaved,
    onStored: () => {},
    commentAdd: () => {},
    diabetesResults: () => none,
    keep: async () => {},
    onOrdered: () => {},
    offerNameTagSplit: async () => {},
    claims: {
      selectedClaims: { value: [] },
      createClaimRecordsForCopy: async () => ({ successCount: 0, failCount: 0 }),
    } as any,
  })
  return { submission, onSaved, draft }
}

test.each<[string, 'ok' | 'other' | null, string[]]>([
  ['registered and ordered', 'ok', ['checkAndRegisterRecipient?', 'checkAndRegisterRecipient', 'order']],
  ['ordered only', 'other', ['checkAndRegisterRecipient?', 'order']],
  ['given up', null, ['checkAndRegisterRecipient?']],
])('a new customer: %s', async (_, answer, requests) => {
  question.mockResolvedValue(answer)
  const { submission, onSaved } = formWith()
  await submission.submitOrder()
  expect([asked, onSaved.mock.calls.length]).toEqual([requests, answer ? 1 : 0])
})

test.each([
  ['not stored', null, 0],
  ['stored on request', 'ok', 1],
] as const)('an order with an item that a colleague has deleted is %s', async (_, answer, stored) => {
  fakeServer({
    'POST /getProducts': ({ search }) => ({ contentsList: search ? [] : [{ num: 1_000_002 }] }),
    'POST /order': (order) => {
      orders.push({ ...order })
      return { orderId: 7 }
    },
  })
  question.mockResolvedValue(answer)
  const { submission } = formWith((draft) => {
    // Without a number there is no client check, so the first question is the one about the
    // deleted item.
    draft.client_data_obj.number = ''
    const items = [
      { num: 1_000_001, name3: '침대' },
      { num: 1_000_002, name3: '거즈' },
    ]
    draft.store_products.splice(0, 1, ...items.map((item) => lineOfItem(itemOfStock(item))))
  })
  await submission.submitOrder()
  // 침대 has the number 1_000_001, which is neither in the stock list nor found by a search, so the
  // question must name it on a line of its own.
  expect(question.mock.calls[0][0].text).toContain('\n침대\n')
  expect(orders).toHaveLength(stored)
})

test('a new customer is registered with the postcode of the address', async () => {
  question.mockResolvedValue('ok')
  const place = { postcode1: '04524', address1: '서울 중구 1' }
  await formWith((draft) => Object.assign(draft.postcode_obj, place)).submission.submitOrder()
  expect(registered).toMatchObject({ address: '서울 중구 1', address_num: '04524' })
})

test.each<[RentalType, string, string, object]>([
  ['o', '기초', '김하늘', { customer_type: '산소', sub_type: '기초', type: '비급여' }],
  ['o', '의료급여', '김하늘', { sub_type: '기초' }],
  ['d', '의료급여', '김하늘', { sub_type: '의료급여' }],
  ['d', '의료급여', '이바다', { name: '이바다', customer_type: '당뇨' }],
])(
  'a new %s customer from a consultation keeps the eligibility %s',
  async (kind, eligibility, name, sent) => {
    question.mockResolvedValue('ok')
    const { submission } = formWith((draft) => {
      // The form has the number '1' and the consultation an empty one, so here the name decides
      // whether the eligibility still applies. An order of kind 'o' sends 의료급여 as 기초, while kind
      // 'd' leaves it as it is.
      draft.copiedFrom = { name: '김하늘', number: '' }
      Object.assign(draft.client_data_obj, { eligibility, name })
    })
    await submission.submitOrder(kind)
    expect(registered).toMatchObject(sent)
    // `toMatchObject` does not notice an extra field, so its absence for another name is tested on
    // the key itself.
    expect('sub_type' in registered!).toBe(name === '김하늘')
  },
)

test.each<[string, RentalType, (draft: OrderDraft) => void, string[]]>([
  ['a store sale does not check the client', '', (draft) => (draft.client_data_obj.number = ''), ['order']],
  [
    'a diabetes order gets a claim',
    'd',
    (draft) => (draft.client_data_obj.number = ''),
    ['order', 'diabetesClaimData'],
  ],
  [
    'a copied one does not',
    'd',
    (draft) => {
      draft.isCopyMode = true
      draft.client_data_obj.number = ''
    },
    ['order'],
  ],
  [
    'a rental without an end is refused after the client check',
    '',
    (draft) => {
      draft.store_products[0].trade = '대여'
      draft.client_data_obj.rental_end = ''
    },
    ['checkAndRegisterRecipient?'],
  ],
])('%s', async (_, kind, change, requests) => {
  await formWith(change).submission.submitOrder(kind)
  expect(asked).toEqual(requests)
})

test('pressing twice stores one order', async () => {
  const { submission } = formWith()
  // Both calls start before either gets a reply, so the second must be stopped by the state that
  // the first has set.
  await Promise.all([submission.submitOrder(), submission.submitOrder('o')])
  expect(asked.filter((path) => path === 'order')).toHaveLength(1)
})

test.each([
  [409, '주문번호 중복', '이미 등록된 쇼핑몰 주문번호입니다.'],
  [400, '주문 실패', '주문 제출 중 오류가 발생했습니다. 다시 시도해주세요.'],
  // An error page of a proxy.
  [200, '주문 저장 결과를 확인해주세요', '두 번 저장되지 않습니다.'],
])('a response with status %i shows "%s" and keeps the form', async (status, title, text) => {
  failing = { order: status }
  const { submission, onSaved } = formWith()
  await submission.submitOrder()
  const told = expect.stringContaining(text)
  expect(alerts).toHaveBeenLastCalledWith(expect.any(String), title, told)
  // `saving` must be null again, or the form would stay locked and the user could not submit once
  // more.
  expect([onSaved.mock.calls.length, submission.saving.value]).toEqual([0, null])
})

test('input typed during the request is stored, too', async () => {
  const { submission, draft } = formWith()
  meanwhile = () => (draft.client_data_obj.guardname = '김바다')
  // Answers both questions: registering the customer, and then storing the changed order again
  // with a PUT to order 7.
  question.mockResolvedValue('ok')
  await submission.submitOrder()
  expect(asked.slice(-2)).toEqual(['order', 'order/7'])
  expect(question.mock.lastCall![0].title).toBe('저장하는 동안 내용이 바뀌었습니다')
})

const supply = () => lineOfItem(itemOfStock({ name0: '당뇨용품', name3: '검사지' }))
test.each<[string, RentalType, (draft: OrderDraft) => void, string]>([
  [
    'a rental that ends before it begins',
    '',
    ({ client_data_obj: client, store_products: [line] }) => {
      line.trade = '대여'
      // 2024 is a leap year, so this is the day before the draft's 2024-03-01.
      client.rental_end = '2024-02-29'
    },
    '대여 종료일이 시작일보다 빠릅니다.',
  ],
  [
    'a prescription without its date',
    'd',
    (draft) => draft.store_products.push(supply()),
    '처방전 발행일을 입력해주세요.',
  ],
])('%s is refused, and its field is marked until it is corrected', async (_, kind, change, text) => {
  const { submission, draft } = formWith(change)
  await submission.submitOrder(kind)
  expect([alerts.mock.lastCall![2], asked.includes('order')]).toEqual([text, false])
  expect(submission.fault.value?.text).toBe(text)
  // Corrects the fields of both rows at once, so that the same lines serve either case; the mark
  // must be gone one tick later.
  draft.client_data_obj.rental_end = draft.diabetesClaimInfo.prescriptionDate = '2024-03-31'
  await nextTick()
  expect(submission.fault.value).toBeNull()
})

// The order is submitted without a kind: 'ok' stores it as 'd', 'other' stores it with an empty
// kind, and null stores nothing, so `orders` stays empty.
test.each<['ok' | 'other' | null, string | undefined]>([
  ['ok', 'd'],
  ['other', ''],
  [null, undefined],
])('another kind of order drops an entered prescription only with consent: %s', async (answer, kind) => {
  question.mockResolvedValue(answer)
  const { submission } = formWith((draft) => {
    draft.store_products.push(supply())
    Object.assign(draft.diabetesClaimInfo, { prescriptionDate: '2024-03-01', diseaseCode: 'E11' })
    draft.client_data_obj.number = ''
  })
  await submission.submitOrder()
  expect(orders.map(({ rental_type }) => rental_type)).toEqual(kind === undefined ? [] : [kind])
})

test('a stored order stays, and the parts that failed are named', async () => {
  // Three kinds of failure at once: a refusal, a reply that is not the expected object, and a
  // server error. The customer check itself passes, because its logged name ends in a question
  // mark.
  failing = { checkAndRegisterRecipient: 400, comment: 200, diabetesClaimData: 500 }
  question.mockResolvedValue('ok')
  const { submission, onSaved } = formWith((draft) => {
    draft.orderComment = '문 앞'
    draft.imageFiles.push(new File([''], 'a.png'))
  })
  const filed = vi.spyOn(globalMessageSystem, 'addMessage').mockReturnValue(undefined as any)
  await submission.submitOrder('d')
  expect(filed.mock.calls[0][0].text).toBe(
    '신규 고객 등록 (김하늘), 메모, 이미지 1장, 당뇨 청구 정보 (주문번호 7)',
  )
  // Called in spite of the failures, since the order itself is stored; the failed parts are told
  // through the message centre.
  expect(onSaved).toHaveBeenCalledOnce()
})
