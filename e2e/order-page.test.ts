/*
 * Works through the page of an order: saving, a memo, three kinds of claims and a repair request.
 * Server responses are refused or lost on the way, and the server is then asked what it has
 * stored. Three orders of different rental types are placed before the tests. The tests share one
 * page and pass on its state: an order or a claim form left open by one is where the next begins,
 * so their order matters.
 */
import { expect, test } from 'vitest'
import type { Program } from './program'
import { startProgram } from './start-program'

/** The page of an order, and its claims. */
let orderId: number
/**
 * `placeOrders` assigns these while `startProgram` is still running, so the declarations have to
 * stand above that call.
 */
let diabetesOrder: number
let deviceOrder: number
const { program, page, button, dialog, row } = await startProgram({ prepare: placeOrders })
const { ask } = program
await button('전체').click()
await row('김하늘').locator('td:nth-child(4)').click()
await orderPage().waitFor()

function orderPage() {
  return page.locator('.OrderModifyDiv')
}

/**
 * Takes `ask` from its argument because the constant of the same name has no value until
 * `startProgram` has returned.
 */
async function placeOrders({ ask }: Program) {
  const unit = { productNumber: 'H-1', productName: '발생기 H-1', oxygenType: '가정용' }
  await ask('POST /bulkRegisterOxygen', { products: [unit] })
  const { product } = await ask('POST /searchProductByBarcode', { barcode: 'H-1' })
  const line = { id: product.num, quantity: 1, selected_target: '대여', rentprice: 120_000 }
  const dates = { rental_start: '2024-03-01', oxygen_start: '2024-03-01', oxygen_end: '2025-02-28' }
  ;({ orderId } = await ask('POST /order', {
    name: '김하늘',
    number: '5203142000001',
    phone1: '01011112222',
    rental_type: 'o',
    orderdate: '2024-03-01',
    ...dates,
    products: [{ ...line, options: { bcode: ['H-1'] } }],
  }))

  ;({ orderId: diabetesOrder } = await ask('POST /order', {
    name: '이바다',
    number: '5203142000001',
    phone1: '01011112222',
    rental_type: 'd',
    orderdate: '2024-03-01',
    products: [],
  }))
  // The picture for the OCR step of the diabetes claim. The path of the upload contains the
  // order's id, so the order comes first.
  const body = new FormData()
  body.set('images', new Blob(['x'], { type: 'image/png' }), '처방전.png')
  await ask(`POST /orderImageUpload/${diabetesOrder}`, body)

  ;({ orderId: deviceOrder } = await ask('POST /order', {
    name: '박나무',
    number: '5203142000001',
    phone1: '01011112222',
    rental_type: 'a',
    orderdate: '2024-03-01',
    products: [],
  }))
}

const stored = async () => (await ask(`GET /orderDetail/${orderId}`)).order

test('saving keeps the changes of a colleague; after a refusal the input stays', async () => {
  const phone = orderPage().getByLabel('연락처1', { exact: true })
  await phone.fill('010-3333-4444')
  // The colleague sends the whole order back with one change, after the phone number has been
  // typed here but before it is saved.
  const { order, products } = await ask(`GET /orderDetail/${orderId}`)
  await ask(`PUT /order/${orderId}`, { ...order, email: 'colleague@example.kr', products })

  // Refuses one response. The second click on the same button then gets through.
  await program.next(`PUT /order/${orderId}`, { refused: 400 })
  await button('주문수정').click()
  await dialog('주문 수정 실패').getByRole('button', { name: '확인' }).click()
  expect(await phone.inputValue()).toBe('010-3333-4444')

  await button('주문수정').click()
  await dialog('주문 수정 성공').getByRole('button', { name: '확인' }).click()
  // The phone number comes from this page, without its hyphens, and the e-mail address from the
  // colleague: the save has not overwritten it.
  expect(await stored()).toMatchObject({ phone1: '01033334444', email: 'colleague@example.kr' })
})

test('a memo is stored once, even if the response is lost', async () => {
  await orderPage().getByPlaceholder(/메모/).last().fill('기기 점검 요청')
  await program.next(`POST /comment/${orderId}`, { lost: true })
  await button('입력').click()
  await orderPage().locator('.MemoHistoryItem').getByText('기기 점검 요청').waitFor()
  // If the memo had been stored again after the lost response, there would be two entries.
  expect((await ask(`GET /comment/${orderId}`)).comment).toHaveLength(1)
})

test('the first claim needs a saved order, and is stored once, even if the response is lost', async () => {
  await orderPage().getByLabel('연락처1', { exact: true }).fill('010-5555-6666')
  await page.getByRole('button', { name: /^1?\s*청구 정보 입력/ }).click()
  await button('저장하고 열기').click()
  await confirm('주문 수정 성공')
  expect(await stored()).toMatchObject({ phone1: '01055556666' })
  const form = page.locator('.ClaimFields')
  await form.getByLabel('처방전 발행일자').waitFor()
  await program.next('POST /oxygenClaimData', { lost: true })
  await button('등록').click()
  await dialog('저장 완료').getByRole('button', { name: '확인' }).click()
  const { data } = await ask(`GET /oxygenClaimData/${orderId}`)
  // `toMatchObject` also compares the length of an array, so a claim stored twice would fail here.
  expect(data).toMatchObject([{ name: '김하늘', receipt_type: '가정용', home_count: '1차' }])
})

/** Closes the claim form and the order. */
async function leaveClaim() {
  await page.keyboard.press('Escape')
  // The second Escape may come only after the form has gone; otherwise it could still go to the
  // form and leave the order open.
  await dialog('청구 정보 입력').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await orderPage().waitFor({ state: 'detached' })
}
/** Opens the claim form of another order. */
async function openClaimOf(name: string) {
  await leaveClaim()
  await row(name).locator('td:nth-child(4)').click()
  await page.getByRole('button', { name: /^1?\s*청구 정보 입력/ }).click()
}
/**
 * Declared below a test that uses it, which works because the tests start after the whole module
 * has run.
 */
const confirm = (title: string) => dialog(title).getByRole('button', { name: '확인' }).click()

test('a diabetes claim is read from the prescription, stored once and copied', async () => {
  await openClaimOf('이바다')
  await button('OCR 분석').click()
  await confirm('분석 완료')
  await program.next('POST /diabetesClaimData', { lost: true })
  // The double click and the lost response are two chances to store the claim twice.
  await button('등록').dblclick()
  await confirm('저장 완료')
  await button('복사').click()
  await dialog('청구 복사').getByRole('button', { name: '복사' }).click()
  await confirm('복사 완료')
  const { data } = await ask(`GET /diabetesClaimData/${diabetesOrder}`)
  const read = { name: '이바다', disease_code: 'E119', payment_days: '90' }
  // The claim and its copy, both with the values read from the prescription. The one listed first
  // has no diabetes date.
  expect(data).toMatchObject([{ ...read, diabetes_date: null }, read])
})

test('the amounts of a device claim are computed, and it is stored once', async () => {
  await openClaimOf('박나무')
  const form = page.locator('.ClaimSections')
  await form.getByLabel('보조기기 품목명').selectOption('90 지팡이,흰지팡이,목발,배터리')
  await form.getByLabel('보조기기 명칭').selectOption('1702 목발')
  await form.getByLabel('실구입금액').fill('20000')
  await button('계산').click()
  await button('적용').click()
  await program.next('POST /assistanceClaimData', { lost: true })
  await button('등록').dblclick()
  await confirm('저장 완료')
  const { data } = await ask(`GET /assistanceClaimData/${deviceOrder}`)
  // The base amount of 15,000 is below the 20,000 paid. The claim is 90 % of the base, 13,500, and
  // the patient bears the rest of the price: 20,000 - 13,500 = 6,500.
  const amounts = { base_amount: '15000', claim_amount: '13500', personal_amount: '6500' }
  expect(data).toMatchObject([{ name: '박나무', assistance_device_category: '1702 목발', ...amounts }])
})

test('a repair is requested once, shown on its page, updated and cancelled', async () => {
  await leaveClaim()
  await row('김하늘').locator('td:nth-child(4)').click()
  await button('A/S 접수').click()
  const form = dialog('A/S 접수')
  await form.getByPlaceholder('요청사항을 입력하세요').fill('소음이 커짐')
  await program.next('POST /registerAsOrders', { lost: true })
  await form.getByRole('button', { name: 'A/S 접수' }).click()
  await confirm('A/S 접수 완료')
  // The order closes by itself after the request; the repair is then opened from its own tab.
  await orderPage().waitFor({ state: 'detached' })

  await page.getByRole('tab', { name: /^A\/S/ }).click()
  await row('김하늘').locator('td:nth-child(4)').click()
  const request = orderPage().getByRole('region', { name: 'A/S' })
  await request.getByText('H-1').waitFor()
  await request.getByText('소음이 커짐').waitFor()
  await button('A/S 상태 변경').click()
  await dialog('A/S 상태 변경').getByText('수리중').click()
  await button('상태 변경').click()
  await confirm('성공')
  await request.getByText('수리중').waitFor()

  await button('A/S 취소').click()
  await button('취소하기').click()
  await confirm('A/S 취소 완료')
  await orderPage().waitFor({ state: 'detached' })
  const { data } = await ask('GET /getAsOrders', { startDate: '1999-01-01', endDate: '2099-12-31' })
  // The period covers a hundred years, so an empty list also shows that the lost response has left
  // no second request behind.
  expect(data).toEqual([])
})
