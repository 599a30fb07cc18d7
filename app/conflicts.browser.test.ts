/*
 * Drives the app in a real browser while changing the same records behind its back, to check how a
 * save treats values that are no longer those the screen was opened with. The records are prepared
 * once and shared by all cases, so a case can start from what an earlier one has stored. `screens`
 * describes how to open, fill and save each screen and what must come out, and one common test
 * carries these descriptions out: a save that is cancelled, then one that is confirmed. The last
 * test reuses one description for a record that is deleted instead of changed.
 */
import { expect, test } from 'vitest'
import type { Row } from '../server/engine'
import { startPage } from '@/testing/start-page'

/** Each screen saves a record in which a colleague has changed the same field, and another one, since it was opened. */
const { page, server, origin, open, button, field, dialog, row } = await startPage()
const { records } = server.as()

const oxy_number = 'OXY-H-0001'
const day = '2026-03-02'
const order = records.add('orders', { name: '김하늘' })
const customer = { name: '김하늘', number: '', phone1: '', address: '', orderdate: day }
/**
 * The order's number links this contract to the claim added below, which has the same number as
 * `order_id`.
 */
const contract = { orderId: order.num, kind: 'assistance', lines: [], customer }
const added = {
  target: records.add('inspection_targets', { patient_name: '김하늘', visit_cycle: '3개월' }),
  history: records.add('oxygen_history', { oxy_number, created_at: day, customer_name: '김하늘' }),
  schedule: records.add('oxygen_schedules', { oxy_number, start_date: day, schedule_type: '기타' }),
  recipient: records.add('basic_recipients', { patient_name: '김하늘' }),
  claim: records.add('assistance_claims', {
    order_id: order.num,
    assistance_device_category: '3101 보청기',
  }),
}
/**
 * The sheet exists before its screen opens, and the case reads this very record afterwards. A save
 * that added a second sheet would leave it unchanged and fail.
 */
const sheet = records.add('inspection_sheets', { target_num: added.target.num, visit_cycle: '3개월' })
const client = records.first('clients', { name: '박가람' })!
records.change('clients', client.id, { manager: '한지우' })
const service = records.first('service_connections', { apiType: 'thebill' })!
const chair = records.first('stock_items', { name3: '수동 휠체어' })!
const category = records.first('categories', { name: '이동' })!
/**
 * Asked for when a screen opens, not once during the setup, so a screen starts from the items as
 * earlier cases have left them.
 */
const items = async () =>
  (await server.ask('POST /getProducts', { search: '휠체어' }, 'admin')).body.contentsList
const openDevice = async () =>
  open('oxygen-history', { device: (await server.ask('GET /getOxygenList', {}, 'admin')).body.data[0] })

interface Screen {
  /**
   * Spread into both `records.get` and `records.change`, so the colleague's change and the checks
   * concern the same record.
   */
  stored: [table: Parameters<typeof records.get>[0], id: number]
  open: () => Promise<unknown>
  type: () => Promise<unknown>
  /** The buttons that save, default "저장". */
  save?: string[]
  /**
   * Has the typed field with a value other than the typed one. Further fields must survive the
   * save and must not appear in the question.
   */
  theirs: Row
  /** Label, stored and typed value in the question. */
  asked: string
  /**
   * Laid over `theirs` for the final check, so it wins in the field that both have changed.
   */
  mine: Row
}
const screens: Record<string, Screen> = {
  'sheet of visits': {
    stored: ['inspection_sheets', sheet.num],
    open: () =>
      open('inspection-sheet', {
        target: { num: added.target.num, name: '김하늘', productName: '', barcode: '', visitCycle: '3개월' },
      }),
    type: () => page.getByLabel('방문주기').selectOption('1년'),
    theirs: { visit_cycle: '6개월', manager_name: '박도윤' },
    asked: '방문주기 6개월 1년',
    mine: { visit_cycle: '1년' },
  },
  prices: {
    stored: ['stock_items', chair.num],
    open: async () => open('stock-prices', { items: await items() }),
    // The typed text has to be stored as a number: '370000' becomes 370000. The question shows
    // both prices without separators.
    type: () => field('판매가').last().fill('370000'),
    save: ['저장', '수정'],
    theirs: { price: 360_000, price2: 45_000 },
    asked: '수동 휠체어 판매가 360000 370000',
    mine: { price: 370_000 },
  },
  targets: {
    stored: ['stock_items', chair.num],
    open: async () => open('stock-targets', { items: await items() }),
    type: async () => {
      await row('수동 휠체어').getByRole('combobox').click()
      await page.getByRole('listbox').getByText('구입', { exact: true }).click()
    },
    save: ['저장', '수정'],
    theirs: { target: '대여', note: '점검 중' },
    asked: '수동 휠체어 대상 대여 구입',
    mine: { target: '구입' },
  },
  category: {
    stored: ['categories', category.num],
    open: async () => {
      // The steps depend on each other: the upper category is unfolded before the one below it is
      // renamed, and renaming brings up the field that `type` fills.
      await open('product-category', { show: true })
      await page.locator('.CategoryRow', { hasText: '보조기기' }).getByTitle('펼치기').click()
      await page.locator('.CategoryRow', { hasText: '이동' }).getByTitle('이름 변경').click()
    },
    type: () => page.getByPlaceholder('카테고리 이름').fill('이동용'),
    theirs: { name: '보행' },
    asked: '카테고리 이름 보행 이동용',
    mine: { name: '이동용' },
  },
  'grid of clients': {
    stored: ['clients', client.id],
    open: () => open('client-grid', { show: true }),
    // The newest client is first.
    type: () => field('비고').nth(2).fill('오전 방문'),
    save: ['변경사항 저장', '저장'],
    theirs: { remark: '오후 방문', phone2: '01099998888' },
    asked: '박가람 비고 오후 방문 오전 방문',
    mine: { remark: '오전 방문' },
  },
  client: {
    stored: ['clients', client.id],
    // Only the id and the name are handed over, so the guardian's name in the question cannot come
    // from the caller.
    open: () => open('client-form', { show: true, recipient: { id: client.id, name: '박가람' } }),
    type: () => field('보호자명').fill('박보호'),
    save: ['수정'],
    theirs: { guard_name: '이보호', remark: '부재중' },
    asked: '보호자명 이보호 박보호',
    mine: { guard_name: '박보호' },
  },
  'history of a device': {
    stored: ['oxygen_history', added.history.num],
    // The row is found by its date, which is the `created_at` given to the added history.
    open: async () => {
      await openDevice()
      await row(day).getByText('수정').click()
    },
    type: () => field('비고').fill('필터 교체'),
    save: ['수정 저장'],
    theirs: { notes: '소음', category: '입원' },
    asked: '비고 소음 필터 교체',
    mine: { notes: '필터 교체' },
  },
  'schedule of a device': {
    stored: ['oxygen_schedules', added.schedule.num],
    open: async () => {
      await openDevice()
      // Here the date is the `start_date` of the added schedule.
      await page.getByRole('listitem').filter({ hasText: day }).getByRole('button').first().click()
    },
    type: () => field('메모').fill('여행'),
    save: ['수정 저장'],
    theirs: { notes: '수술', schedule_type: '입원' },
    asked: '메모 수술 여행',
    mine: { notes: '여행' },
  },
  'claim form of a recipient': {
    stored: ['basic_recipients', added.recipient.num],
    open: () => open('care-cost-claim', { recipient: added.recipient }),
    type: () => field('보장기관명').fill('화성시청'),
    theirs: { guarantee_institution: '오산시청', bank_name: '농협', account_number: '301-77' },
    asked: '보장기관명 오산시청 화성시청',
    mine: { guarantee_institution: '화성시청' },
  },
  'claim form of an assistive device': {
    stored: ['assistance_claims', added.claim.num],
    open: async () => {
      await open('contract-documents', contract)
      await page.getByRole('dialog').locator('select').selectOption('보조기기 급여비 지급청구서')
    },
    type: () => field('제조번호').fill('S-1'),
    theirs: { product_serial_number: 'S-2', model_name: 'GD-H2' },
    asked: '제조번호 S-2 S-1',
    mine: { product_serial_number: 'S-1' },
  },
  'connected service': {
    stored: ['service_connections', service.id],
    open: async () => {
      await open('service-connections')
      await page.getByRole('listitem').filter({ hasText: '더빌' }).getByText('수정').click()
    },
    type: () => field(/^더빌 ID/).fill('hanbit2'),
    save: ['수정'],
    theirs: { thebillId: 'saerom', thebillApiKey: 'b' },
    asked: '더빌 ID saerom hanbit2',
    mine: { thebillId: 'hanbit2' },
  },
}

test.each(Object.entries(screens))('%s', async (_, { stored, save = ['저장'], ...screen }) => {
  // Reads the record anew at every call, which the polling at the end relies on.
  const now = () => records.get(...stored)
  const question = dialog('다른 곳에서 먼저 수정된 항목이 있습니다')
  const press = async () => {
    // Some screens need two buttons in a row, such as '저장' and then '수정'. Where several buttons
    // match, the last one in the page is pressed.
    for (const name of save) await button(name).last().click()
    // A row's accessible name is the text of its cells in order, so one exact match checks label,
    // stored value and typed value together, for instance "방문주기 6개월 1년".
    await question.getByRole('row', { name: screen.asked, exact: true }).waitFor()
    // Below the heading, only the field that both have changed.
    expect(await question.getByRole('row').count()).toBe(2)
  }
  await page.goto(origin)
  // The start ends on the orders page. The screen is opened only after that, so the navigation
  // cannot interfere with it.
  await page.waitForURL('**/order')
  await screen.open()
  await screen.type()
  // Must follow the opening and typing. A change made earlier would be loaded by the screen as its
  // starting value, and there would be no conflict to ask about.
  records.change(...stored, screen.theirs)
  await press()
  await question.getByRole('button', { name: '취소' }).click()
  await question.waitFor({ state: 'detached' })
  // Cancelling writes nothing: the colleague's values are all still there.
  expect(now()).toMatchObject(screen.theirs)
  // The same question has to come again. A screen that took over the newer value on cancelling
  // would now save without asking.
  await press()
  await button('이 내용으로 저장').click()
  // The click does not wait for the save, so the record is polled. With the prices, 370000
  // replaces 360000 while the colleague's `price2` of 45000 stays.
  await expect.poll(now).toMatchObject({ ...screen.theirs, ...screen.mine })
})

test('a target for an item that a colleague has deleted is refused, not reported as saved', async () => {
  const { open, type } = screens.targets
  // The case above leaves '구입' in this same item. Without this step, choosing '구입' again would
  // change nothing and there would be nothing to save.
  records.change('stock_items', chair.num, { target: '대여' })
  await page.goto(origin)
  await page.waitForURL('**/order')
  await open()
  await type()
  // The item is removed for good, and the cases for prices and targets need it, so this test has
  // to come after them.
  records.remove('stock_items', { num: chair.num })
  for (const name of ['저장', '수정']) await button(name).last().click()
  await dialog('오류 발생').getByText('다른 사용자가 이미 삭제한 내용입니다.').waitFor()
})
