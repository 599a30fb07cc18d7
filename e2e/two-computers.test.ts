/*
 * Runs two programs against one server and lets their users do the same work, to check that it
 * counts once and that edits of both survive. The tests build on each other and must run in this
 * order: the first one creates order 1, which the following ones edit, claim, extend and return,
 * and the last one creates order 2. `both` works on the two computers at the same time, where
 * either may win, while `pressInTurn` fixes the order, so its results can be compared directly.
 * `ask` then reads the stored state from the server, independent of what the pages show.
 */
import { expect, test } from 'vitest'
import type { Program } from './program'
import { startProgram } from './start-program'

/** Two users do the same work at the same time. Then a guest from another company works with the same data. */
const first = await startProgram({ prepare })
const { ask, server } = first.program
/**
 * Needs the address of the first program's server, so the two can't start in parallel. `prepare`
 * is not passed again, or the records would be added twice.
 */
const second = await startProgram({ settings: { server: await server }, as: 'harin' })

/**
 * Registers a single device, over which the two orders then compete. It also lets the company of
 * `admin2` request access and approves that, which the test with the guest relies on.
 */
async function prepare({ ask }: Program) {
  const unit = { productNumber: 'OXY-1', productName: '숨결 산소발생기', oxygenType: '가정용' }
  await ask('POST /bulkRegisterOxygen', { products: [unit] })
  await ask('POST /registerSharedCompany', { search_term: '한빛메디케어' }, 'admin2')
  const { data } = await ask('GET /getShareRequests')
  await ask('POST /approveShareRequest', { request_num: data.incoming[0].num })
}

type Computer = typeof first
/**
 * The results keep the order first, second, whichever computer finishes earlier; `findRefused`
 * depends on that.
 */
const both = <T>(work: (computer: Computer) => Promise<T>) => Promise.all([first, second].map(work))

/** Closes the message and returns its title. */
async function closeMessage({ page }: Computer) {
  // A `.MessageDialog` with a combobox is a form, not the message to close, and may be open at the
  // same time.
  const message = page.locator('.MessageDialog', { hasNot: page.getByRole('combobox') })
  const title = (await message.innerText()).split('\n')[0]
  await message.getByRole('button').last().click()
  return title
}
/** Checks that only one computer succeeded, and returns the other one. */
async function findRefused(done: string, refused: string) {
  const titles = await both(closeMessage)
  // Sorted, because either computer may win. If the titles are [refused, done], the index of
  // `refused` is 0 and the first computer is returned.
  expect([...titles].sort()).toEqual([done, refused].sort())
  return [first, second][titles.indexOf(refused)]
}
/** Presses the button on the first computer, then on the second one, which still shows the old data. */
async function pressInTurn(button: string) {
  const titles = []
  // One after the other on purpose: the second click comes only after the first computer has its
  // answer.
  for (const computer of [first, second]) {
    await computer.button(button).click()
    titles.push(await closeMessage(computer))
  }
  return titles
}
/**
 * Finds the order by the customer's name, so the first test must have stored it.
 */
const openOrder = async ({ program, page, button, row }: Computer) => {
  await program.open('/order')
  await button('당월').click()
  await row('윤해솔').click()
  await page.locator('.ClaimProgress').waitFor()
}

test('the only device is rented once', async () => {
  await both(async ({ page, button, dialog, field }) => {
    await button('주문서 입력').click()
    await button('선택').click()
    await button('품목추가').click()
    await dialog('품목 선택').getByRole('row').filter({ hasText: 'OXY-1' }).click()
    await dialog('주문서 입력').getByRole('row').filter({ hasText: '숨결 산소발생기' }).waitFor()
    await page.keyboard.press('Escape')
    await field(/^고객성함/).fill('윤해솔')
    await field(/^인정번호/).fill('530315-2000007')
    await field(/^연락처1/).fill('010-1234-5678')
    await button('산소발생기 주문').click()
    // Both computers must reach this button before either presses it; otherwise one order could be
    // stored while the other form is still being filled in.
    await button('고객 등록 + 주문').waitFor()
  })
  await both(({ button }) => button('고객 등록 + 주문').click())
  const late = await findRefused('주문 성공', '산소발생기 대여 안내')
  expect((await ask('GET /orders?limit=10')).totalOrders).toBe(1)
  // The refused order is still in its form, so closing it asks for a confirmation. Both pages must
  // be free of it for the next test.
  await late.dialog('주문서 입력').getByTitle('닫기').click()
  await late.dialog('작성 중인 주문서를 닫을까요?').getByRole('button', { name: '닫기' }).click()
})

test('changes of both users are stored, and their claim only once', async () => {
  await both(openOrder)
  // Each user changes another field. The second page still holds the old email when it saves, and
  // that must not undo the first change.
  await first.field(/^이메일/).fill('sol@example.kr')
  await second.field(/^보호자성함/).fill('윤해별')
  expect(await pressInTurn('주문수정')).toEqual(['주문 수정 성공', '주문 수정 성공'])
  const { order } = await ask('GET /orderDetail/1')
  expect(order).toMatchObject({ email: 'sol@example.kr', guardname: '윤해별' })

  await both(async ({ page, dialog }) => {
    await page.locator('.ClaimProgress').getByText('청구 정보 입력', { exact: true }).first().click()
    await dialog('청구 정보 입력').getByLabel('상병코드', { exact: true }).fill('J449')
  })
  await both(({ dialog }) =>
    dialog('청구 정보 입력').getByRole('button', { name: '등록', exact: true }).click(),
  )
  await findRefused('저장 완료', '이미 등록된 청구가 있습니다')
  // One claim is stored although both computers pressed the button together.
  expect((await ask('GET /oxygenClaimData/1')).data).toHaveLength(1)
  await both(({ dialog }) => dialog('청구 정보 입력').getByTitle('닫기').click())
})

test('the rental is extended and paid once, and ends once', async () => {
  await both(async ({ program, page, button, dialog, row }) => {
    await program.open('/rental')
    await row('윤해솔').first().click()
    await page.getByPlaceholder('일수').fill('10')
    await button('대여 종료일 연장').click()
    await dialog('대여 연장 결제').getByLabel('결제 수단 선택').selectOption('카드')
    await dialog('대여 연장 결제').getByLabel('결제 금액').fill('40000')
  })
  // Read before the payment, as the base for the comparison below.
  const { rental_end: end } = (await ask('GET /orderDetail/1')).order
  expect(await pressInTurn('결제하기')).toEqual(['결제 및 연장 완료', '결제 오류'])
  await second.dialog('대여 연장 결제').getByRole('button', { name: '취소' }).click()
  const { order } = await ask('GET /orderDetail/1')
  // Ten days are 864,000,000 ms. If both payments had extended the rental, the difference would be
  // twenty days.
  expect(Date.parse(order.rental_end) - Date.parse(end)).toBe(10 * 86_400_000)

  await both(async ({ dialog, field }) => {
    await dialog('대여 상세').getByRole('button', { name: '회수등록' }).click()
    await field(/^회수 사유/).selectOption('계약만료')
  })
  await both(({ dialog }) => dialog('회수등록').getByRole('button', { name: '회수등록' }).click())
  const late = await findRefused('회수등록이 완료되었습니다', '회수등록에 실패했습니다')
  await late.dialog('회수등록').getByRole('button', { name: '취소' }).click()
  // The device is back in stock exactly once, although both users registered its return.
  expect((await ask('POST /searchProductByBarcode', { barcode: 'OXY-1' })).product.quantity).toBe(1)
})

test('a guest can change the order, but does not see it in his own company', async () => {
  const { program, page, button, dialog, field, row } = second
  // The previous test left this dialog open on the second computer.
  await dialog('대여 상세').getByTitle('닫기').click()
  await button('로그아웃').click()
  await program.signIn('admin2')
  await button('한빛메디케어').click()
  // The orders must be opened only after the switch to the other company has taken effect.
  await page.getByRole('button', { name: '한빛메디케어', pressed: true }).waitFor()
  await openOrder(second)
  await field(/^이메일/).fill('guest@example.kr')
  await button('주문수정').click()
  await dialog('주문 수정 성공').getByRole('button', { name: '확인' }).click()
  expect((await ask('GET /orderDetail/1')).order.email).toBe('guest@example.kr')

  await page.keyboard.press('Escape')
  await button('새롬의료기').click()
  // `count` does not wait, so without this line it could return 0 merely because the list is still
  // loading.
  await page.getByText('조회 기간에 주문이 없습니다.').waitFor()
  expect(await row('윤해솔').count()).toBe(0)
})

test('after a lost response, saving the new order again keeps the corrections of a colleague', async () => {
  const { program, page, button, dialog, field } = first
  await program.open('/order')
  await dialog('주문서 수정').getByTitle('닫기').click()
  await button('주문서 입력').click()
  await button('선택').click()
  await button('품목추가').click()
  await dialog('품목 선택').getByRole('row').filter({ hasText: '혈당측정검사지 50매' }).click()
  await page.keyboard.press('Escape')
  await field(/^고객성함/).fill('도라지')
  // Must be set before the click. The server stores the order, but the page gets no answer and
  // can't tell whether it did.
  await program.next('POST /order', { lost: true })
  await button('일반 주문').click()
  expect(await closeMessage(first)).toBe('주문 저장 결과를 확인해주세요')

  const { order, products } = await ask('GET /orderDetail/2')
  // The colleague sends the whole order back with an email that the form on the first computer
  // doesn't know.
  await ask('PUT /order/2', { ...order, products, email: 'bell@example.kr' }, 'harin')
  await field(/^보호자성함/).fill('도토리')
  await button('일반 주문').click()
  expect(await closeMessage(first)).toBe('주문 성공')
  const now = await ask('GET /orderDetail/2')
  // The guardian's name shows that the second save changed order 2 instead of adding another one,
  // and the email shows that it left the colleague's correction alone.
  expect(now.order).toMatchObject({ name: '도라지', email: 'bell@example.kr', guardname: '도토리' })
})
