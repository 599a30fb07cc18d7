/*
 * Performs ten frequent tasks by keyboard alone and checks on the server that each one was stored
 * with fewer than 30 keys. A task is a list of steps, which are functions built in advance and run
 * one by one. The steps share the counter pressed, which includes navigation keys but not typed
 * text. Where the program should move the focus itself, at waits for it; where the user has to
 * move it, to presses keys until the target is reached. The last three tests check the focus in
 * lists with the same helpers.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { eventually, type Program } from './program'
import { startProgram } from './start-program'

/** Frequent tasks by keyboard alone, from the page where they begin. */
const today = new Date().toLocaleDateString('sv-SE', { timeZone: 'Asia/Seoul' })
const SUPPLY = '8800000000002'
const COUNTED = '8800000000001'
const CHAIR = '8800000000010'
let rental: number
let treatment: number
let visit: number
/**
 * These variables are declared before startProgram because prepare assigns them during that call.
 * The list of tasks reads count as soon as it is built, but the ids only when a task runs.
 */
let count = 0
const { program, page, button, field, dialog, row } = await startProgram({ records: 'year', prepare })
const { ask } = program

async function prepare({ ask }: Program) {
  // Looks up the product by its barcode, as an order line needs the product's num, and rents out
  // that single unit. The given fields are spread after the defaults and can replace them.
  const rent = async (barcode: string, fields: object) => {
    const { product } = await ask('POST /searchProductByBarcode', { barcode })
    const line = { id: product.num, quantity: 1, selected_target: '대여', rentprice: 50_000 }
    const dates = { orderdate: today, rental_start: today, rental_end: '2099-12-31' }
    const products = [{ ...line, options: { bcode: [barcode] } }]
    return (await ask('POST /order', { phone1: '01012345678', ...dates, ...fields, products })).orderId
  }
  const client = {
    name: '한가을',
    number: '530315-2000007',
    type: '비급여',
    phone1: '01012345678',
    address: '수원시 보기로 1',
  }
  await ask('POST /registerRecipient', client)
  const unit = { productNumber: 'H-1', productName: '발생기 H-1', oxygenType: '가정용' }
  // H-1 has to be registered before rent can find it by this number.
  await ask('POST /bulkRegisterOxygen', { products: [unit] })
  rental = await rent(CHAIR, { name: '한겨울' })
  treatment = await rent('H-1', { name: '한새벽', rental_type: 'o', oxygen_start: today })
  const target = { patient_name: '한새벽', oxy_number: 'H-1', inspection_type: '정기점검' }
  await ask('POST /addInspectionTargets', {
    targets: [{ ...target, visit_cycle: '3개월', replace_date: today }],
  })
  visit = (await ask('GET /getInspectionList')).data.find(
    (one: typeof target) => one.oxy_number === 'H-1',
  ).num
  // Read before the tasks run, as the stock count is expected to end at exactly this number plus
  // 5.
  count = (await ask('POST /searchProductByBarcode', { barcode: COUNTED })).product.quantity
}

type Step = () => Promise<unknown>
let pressed = 0
/**
 * Returns a step instead of pressing at once, so that a task can be written as data. The keys are
 * added to the counter when the step runs.
 */
const press =
  (...keys: string[]): Step =>
  async () => {
    for (const key of keys) await page.keyboard.press(key)
    pressed += keys.length
  }
const enter = press('Enter')
/**
 * insertText produces input without key events, so the text is neither counted nor taken for a
 * shortcut.
 */
const type =
  (text: string): Step =>
  () =>
    page.keyboard.insertText(text)

/**
 * evaluateAll accepts any number of matches and does not wait. A target that is missing gives
 * false, and the callers can ask again.
 */
const isFocused = (target: Locator) =>
  target.evaluateAll((all) => all.some((one) => one === document.activeElement))
/** Waits until the program itself moves the focus there. */
const at =
  (target: Locator): Step =>
  () =>
    eventually(() => isFocused(target), `the focus on ${target}`, 10_000)

/** Moves the focus by a key, and by arrow keys once it is in the control's group. */
const to =
  (target: Locator, key = 'Tab'): Step =>
  async () => {
    await target.waitFor()
    // The nearest ancestor wins, so this is the dialog around the target, or the body if there is
    // none.
    const frame = target.locator('xpath=ancestor-or-self::*[@data-layer or self::body][1]')
    // A dialog may take the focus a moment after it appears. Keys pressed before that would move
    // through the window behind it and be counted for nothing.
    await eventually(
      () => frame.evaluate((one) => one.contains(document.activeElement)),
      'the focus in the right window',
      10_000,
    )
    // The focus is checked before each key, so a target that already has it costs none.
    while (!(await isFocused(target))) {
      // The key is chosen again after each press, from where the focus is now. An empty result
      // means the default key, usually Tab.
      const arrow = await target.evaluate((control) => {
        const from = document.activeElement!
        // In a text field the arrow keys belong to the field itself, so they are used only from
        // buttons, links, rows and checkboxes.
        const isGrouped = from.matches('button, a, tr, [type=checkbox]')
        const group = isGrouped && from.closest('[data-arrows]')
        if (!group || group !== control.closest('[data-arrows]') || control.matches('input, select'))
          return ''
        // Vertical distance is settled first. From a control at top 100, bottom 130, left 40, a
        // target at top 140 needs ArrowDown. One at top 100, bottom 130, left 200 overlaps in
        // height, so its left edge decides: ArrowRight.
        const [a, b] = [from.getBoundingClientRect(), control.getBoundingClientRect()]
        if (b.top >= a.bottom) return 'ArrowDown'
        return b.bottom <= a.top ? 'ArrowUp' : b.left > a.left ? 'ArrowRight' : 'ArrowLeft'
      })
      await press(arrow || key)()
      // Ends a search that goes round in circles. The count covers the whole task so far, not this
      // step alone, and the limit is well above 30 so that a task that is merely too long fails on
      // its own check.
      if (pressed >= 60) throw new Error(`Not reached with 60 keys: ${target}`)
    }
  }

const closeDialogs = () =>
  eventually(
    async () => {
      // Only one Escape is sent per round, and the callback then returns nothing, so it is asked
      // again. Stacked dialogs are thus closed one by one.
      if (!(await page.locator('[data-layer]').count())) return true
      await page.keyboard.press('Escape')
    },
    'all dialogs to close',
    10_000,
  )

/** Searches a list and opens the row that is found. */
const open = (search: Locator, text: string, rows = row(text)): Step[] => [
  to(search),
  type(text),
  press('ArrowDown'),
  at(rows),
  enter,
]
/**
 * Calling this presses nothing yet. When the steps run, ArrowDown must put the focus on the found
 * row, because Enter would otherwise still go to the search field.
 */
const openOrder = (name: string) => open(page.getByPlaceholder('검색어를 입력하세요'), name)
/**
 * No Tab is pressed here: the dialog has to focus its button by itself.
 */
const confirm = (title: string | RegExp): Step[] => [
  at(dialog(title).getByRole('button', { name: '확인' })),
  enter,
]
const single: Step[] = [at(page.locator('button', { hasText: '단건 입력' })), enter]
/**
 * The list behind a dialog can contain the same text, so the row is looked for inside the dialog
 * only.
 */
const rowIn = (title: string, text: string) => dialog(title).getByRole('row').filter({ hasText: text })
const visits = page.locator('.CareCard').filter({ has: page.getByRole('heading', { name: '점검대상' }) })
const deposit = dialog('입출금 등록')

/**
 * The function stored reads the result from the server, and record lists only the properties that
 * matter. An array in record must have the same length as the result; arrayContaining is used
 * where other entries exist. The extended rental is a worked case: 30 days after 2099-12-31 is
 * 2100-01-30.
 */
const tasks: [name: string, route: string, steps: Step[], stored: () => Promise<unknown>, record: object][] =
  [
    [
      'an order',
      '/order',
      [
        to(button('주문서 입력')),
        enter,
        ...single,
        at(button('고객 불러오기')),
        enter,
        ...open(
          page.getByPlaceholder('고객명, 인정번호를 입력하세요'),
          '한가을',
          rowIn('고객 목록', '한가을'),
        ),
        at(button('품목추가')),
        enter,
        ...open(dialog('품목 선택').getByRole('searchbox'), SUPPLY, rowIn('품목 선택', SUPPLY)),
        press('Escape'),
        at(button('품목추가')),
        to(field('수량'), 'Shift+Tab'),
        type('3'),
        enter,
        at(field('수량')),
        to(button('일반 주문')),
        enter,
        ...confirm('주문 성공'),
      ],
      async () => (await ask('GET /orders', { search: '한가을', contentsSize: 1, page: 1 })).orders,
      [{ name: '한가을', total_quantity: 3 }],
    ],
    [
      'a client',
      '/manage/client',
      [
        to(button('고객 등록')),
        enter,
        at(page.getByPlaceholder('고객명을 입력하세요')),
        type('한노을'),
        to(page.getByPlaceholder('연락처1을 입력하세요')),
        type('01000001111'),
        enter,
      ],
      async () => (await ask('GET /getClientsLite/43')).data,
      expect.arrayContaining([expect.objectContaining({ name: '한노을' })]),
    ],
    [
      'the extension of a rental',
      '/rental',
      [
        ...open(page.getByPlaceholder('수급자 검색').first(), '한겨울'),
        to(page.getByLabel('연장할 일수')),
        type('30'),
        enter,
        to(dialog(/결제/).getByRole('combobox')),
        press('ArrowDown', 'ArrowDown', 'Enter'),
        to(page.getByPlaceholder('결제할 금액을 입력하세요')),
        type('50000'),
        enter,
        ...confirm('결제 및 연장 완료'),
      ],
      async () => (await ask(`GET /orderDetail/${rental}`)).order,
      { rental_end: '2100-01-30' },
    ],
    [
      'a claim',
      '/order',
      [
        ...openOrder('한새벽'),
        to(page.locator('.ClaimProgress').getByRole('button', { name: '청구 정보 입력' }), 'Shift+Tab'),
        enter,
        to(field('의사 면허번호')),
        type('12345'),
        enter,
        ...confirm('저장 완료'),
      ],
      async () => (await ask(`GET /oxygenClaimData/${treatment}`)).data,
      [{ name: '한새벽', doctor_number: '12345' }],
    ],
    [
      'a memo',
      '/order',
      [
        ...openOrder('한새벽'),
        to(page.getByPlaceholder('메모를 입력해주세요.'), 'Shift+Tab'),
        type('보호자와 통화'),
        enter,
      ],
      async () => (await ask(`GET /comment/${treatment}`)).comment,
      [{ text: '보호자와 통화' }],
    ],
    [
      'a stock count',
      '/productlist',
      [
        ...open(page.getByPlaceholder('품목명·바코드로 검색'), COUNTED),
        to(page.getByRole('group', { name: '박스수량' }).getByRole('button', { name: '일괄추가' })),
        enter,
        at(dialog('일괄추가 수량 입력').getByRole('textbox')),
        type('5'),
        enter,
      ],
      async () => (await ask('POST /searchProductByBarcode', { barcode: COUNTED })).product,
      { quantity: count + 5 },
    ],
    [
      'a deposit',
      '/payment',
      [
        to(button('입금등록')),
        enter,
        ...single,
        to(deposit.getByLabel('입금방법')),
        press('ArrowDown', 'ArrowDown', 'Enter'),
        to(deposit.getByLabel('입금액')),
        type('77123'),
        enter,
      ],
      async () => (await ask('GET /payment/getDeposits')).data,
      expect.arrayContaining([expect.objectContaining({ amount: 77_123, method: '무통장' })]),
    ],
    [
      'a cash receipt',
      '/order',
      [
        ...openOrder('한겨울'),
        to(button('세금계산서·현금영수증'), 'Shift+Tab'),
        enter,
        to(page.locator('button', { hasText: /^\s*현금영수증\s*$/ })),
        enter,
        to(button('현금영수증 발행'), 'Shift+Tab'),
        enter,
        ...confirm(/발행/),
      ],
      async () => (await ask('GET /journal', { kind: 'cashbill' })).data[0],
      { receiver: '01012345678', text: '발행' },
    ],
    [
      'a text message',
      '/order',
      [
        ...openOrder('한겨울'),
        to(button('주문수정'), 'Shift+Tab'),
        to(button('문자 및 팩스 발송'), 'ArrowUp'),
        enter,
        at(page.getByPlaceholder('전송할 메시지를 입력하세요...')),
        type('내일 방문합니다'),
        to(button('문자 발송')),
        enter,
        at(button('발송')),
        enter,
      ],
      async () => (await ask('GET /journal', { kind: 'sms' })).data[0],
      { receiver: '01012345678', text: '내일 방문합니다' },
    ],
    [
      'a care visit',
      '/claim/dashboard',
      [
        ...open(
          visits.getByRole('searchbox'),
          '한새벽',
          visits.getByRole('row').filter({ hasText: '한새벽' }),
        ),
        at(button('행추가')),
        enter,
        at(page.getByLabel('방문일자')),
        to(page.getByLabel('유량(LPM)')),
        type('2.0'),
        enter,
        at(button('저장')),
        enter,
      ],
      async () => {
        // The visit has no sheet number at hand, so it is requested by the visit's num before the
        // entries can be read.
        const { sheetNum } = await ask(`GET /findOrCreateInspectionSheet/${visit}`)
        return (await ask(`GET /getInspectionSheetDetail/${sheetNum}`)).data
      },
      [{ visit_date: today, flow_rate: '2.0' }],
    ],
  ]

test.each(tasks)(
  '%s takes fewer than 30 keys besides the typed text',
  async (_, route, steps, stored, record) => {
    // The previous task may have ended with an open dialog, which would keep the focus away from
    // the new page.
    await closeDialogs()
    await program.open(route)
    // A fixed starting point makes the number of keys independent of where the previous task
    // ended.
    await page.locator('main').first().focus()
    pressed = 0
    for (const step of steps) await step()
    // The last key only starts the saving, so the stored data is polled.
    await expect.poll(stored, { timeout: 10_000 }).toMatchObject(record)
    expect(pressed).toBeLessThan(30)
  },
)

test('Down in a search without results does not move to the next list', async () => {
  await closeDialogs()
  await program.open('/claim/dashboard')
  const search = visits.getByRole('searchbox')
  await search.fill('없는 사람')
  await search.press('ArrowDown')
  await visits.getByText('표시할 내용이 없습니다.').waitFor()
  // The first Down was pressed before the result was known. This one is pressed when the list is
  // certainly empty.
  await search.press('ArrowDown')
  // A focus that stays put gives no event to wait for, so the program gets a short time in which
  // it could move it wrongly.
  await page.waitForTimeout(100)
  expect(await isFocused(search)).toBe(true)
})

test('after a deletion the next row has the focus', async () => {
  for (const text of ['첫째', '둘째', '셋째'])
    await ask(`POST /comment/${rental}`, { manager: '한지우', text })
  await closeDialogs()
  await program.open('/order')
  await page.locator('main').first().focus()
  for (const step of openOrder('한겨울')) await step()
  const memo = (text: string) => page.locator('.MemoThread li', { hasText: text })
  await memo('둘째').getByRole('button', { name: '삭제' }).press('Enter')
  // Each memo has a button of this name, too. The one that confirms the deletion is the last in
  // the document.
  await button('삭제').last().press('Enter')
  await memo('둘째').waitFor({ state: 'detached' })
  // Any element inside the memo may have the focus. The row after 둘째 is 첫째, so later memos are
  // expected above earlier ones.
  await eventually(
    () => memo('첫째').evaluate((one) => one.contains(document.activeElement)),
    'the focus',
    5000,
  )
})

test('Page Down and End move the focus in a long list, also to rows that are not rendered yet', async () => {
  await closeDialogs()
  await program.open('/order')
  // An earlier test left a name in this search, which would shorten the list.
  await page.getByPlaceholder('검색어를 입력하세요').fill('')
  await button('전체').click()
  await page.getByRole('combobox').filter({ hasText: '100' }).selectOption('100')
  const rows = page.locator('tbody [data-row]')
  await expect.poll(() => rows.count()).toBeGreaterThan(20)
  // The server's order of names tells which row belongs at which place, as the page does not hold
  // all rows at once.
  const names = (await ask('GET /orders', { contentsSize: 100, page: 1 })).orders.map(
    ({ name }: { name: string }) => name,
  )
  await rows.first().focus()
  // Places count from 0 and each page is 10 rows: 0 to 10, End to 99, back to 89, then 0. Each key
  // starts from where the one before it ended, so the order matters.
  for (const [key, place] of [
    ['PageDown', 10],
    ['End', 99],
    ['PageUp', 89],
    ['Home', 0],
  ] as const) {
    await page.keyboard.press(key)
    await at(page.locator('tr:focus', { hasText: names[place] }))()
  }
})
