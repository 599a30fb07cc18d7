/*
 * Takes one rental through the pages: intake and order; delivery, signature, invoice and claim;
 * direct debit; return of the device. The tests share one program and one page, so they have to
 * run in this order: a later test finds the patient, the device and the pending withdrawal that
 * earlier ones have left. The steps are done on the page as staff would do them; the server is
 * asked directly for the bank's dates and for the final stock and statistics.
 */
import { expect, test } from 'vitest'
import { readValues } from '../app/core/http/read-values'
import { startProgram } from './start-program'

const patient = { name: '윤해솔', number: '530315-2000007', phone: '010-1234-5678' }

/**
 * One patient, from the first call to the return of the device. The server writes its answers in all the forms of a relational
 * database; for a single one: `CORVANTA_ANSWERS=noLists npm test e2e/month.test.ts`.
 */
const { program, page, button, dialog, field, row } = await startProgram({
  env: { CORVANTA_ANSWERS: process.env.CORVANTA_ANSWERS ?? 'nullLists,swapped,padded' },
  // The order form picks this device from the stock, and the last test looks for the same barcode.
  prepare: ({ ask }) =>
    ask('POST /bulkRegisterOxygen', {
      products: [{ productNumber: 'OXY-1', productName: '숨결 산소발생기', oxygenType: '가정용' }],
    }),
  at: '/intake',
})
/**
 * Without `exact`, a name also matches as part of a longer one, and two matching buttons would
 * make the click fail.
 */
const acknowledge = (title: string | RegExp) =>
  dialog(title).getByRole('button', { name: '확인', exact: true }).click()
const close = (title: string | RegExp) => dialog(title).getByTitle('닫기').click()
const stepOf = (name: string) => page.locator('.ClaimProgress').getByText(name, { exact: true }).first()
/**
 * Finds a card by its heading. Part of a heading is enough for a match, so a title must not occur
 * in the heading of another card.
 */
const care = (title: string) =>
  page.locator('.CareCard').filter({ has: page.getByRole('heading', { name: title }) })

test('a call results in a client and an order', async () => {
  await button('응대 시작').click()
  await page.getByText('신규 손님').first().click()
  await field(/^이름/).fill(patient.name)
  await field(/^주민등록번호/).fill(patient.number)
  await field(/^연락처/).fill(patient.phone)
  await button('다음').click()
  await page.getByText('산소발생기', { exact: true }).click()
  await page.getByText('일반 (건강보험)').click()
  await button('모두 준비완료').click()
  await button('다음').click()
  await button('주문서 입력 이동').click()

  const form = dialog('주문서 입력')
  await form.getByRole('button', { name: '품목추가' }).click()
  await dialog('품목 선택').getByRole('row').filter({ hasText: 'OXY-1' }).click()
  // The row in the form shows that the choice has arrived; only then may Escape close the item
  // list.
  await form.getByRole('row').filter({ hasText: '숨결 산소발생기' }).waitFor()
  await page.keyboard.press('Escape')
  await form.getByRole('button', { name: '산소발생기 주문' }).click()
  await button('고객 등록 + 주문').click()
  await acknowledge('주문 성공')
})

test('the order is delivered, signed, invoiced and claimed', async () => {
  await row(patient.name).click()
  await field(/^배송상태/).selectOption('배송완료')
  await button('주문수정').click()
  await acknowledge('주문 수정 성공')

  await button('청구 서류 출력').click()
  const contract = dialog('계약 서류')
  await contract.getByRole('button', { name: '서명', exact: true }).click()
  await dialog('서명').locator('canvas').click()
  await dialog('서명').getByRole('button', { name: '저장' }).click()
  await contract.getByRole('button', { name: '파일 등록' }).click()
  await acknowledge('파일 등록 완료')
  await close('계약 서류')

  await stepOf('청구 정보 입력').click()
  const claim = dialog('청구 정보 입력')
  const typed = {
    상병명: '만성 폐쇄성 폐질환',
    상병코드: 'J449',
    '의사 면허번호': '12345',
    '전문의 자격번호': '6789',
  }
  for (const [label, text] of Object.entries(typed)) await claim.getByLabel(label, { exact: true }).fill(text)
  await claim.getByRole('button', { name: '등록', exact: true }).click()
  await acknowledge('저장 완료')
  await claim.getByRole('button', { name: '발행', exact: true }).click()
  await dialog('세금계산서·현금영수증 발행')
    .getByRole('button', { name: '발행', exact: true })
    .first()
    .click()
  // The rental month is not over yet.
  await button('오늘 날짜로 발행').click()
  await button('나중에 자동 전송').click()
  // The invoice dialog was opened from the claim form, so it is closed first.
  await close('세금계산서·현금영수증 발행')
  await close('청구 정보 입력')

  // The insurer's branch has registered patient and delegation by phone.
  for (const stage of ['환자등록', '위임내역등록', '청구등록'])
    await page.getByTitle(`청구 단계를 '${stage}' 로 옮깁니다`).click()
  await stepOf('청구 등록').click()
  await button('청구 진행').click()
  await page.getByText('1차 청구 완료').waitFor({ timeout: 60_000 })
  await close('주문서 수정')
})

test('the patient pays by direct debit', async () => {
  await program.open('/payment')
  await page.getByText('CMS 관리').click()
  await button('회원 등록').click()
  const member = dialog('CMS 자동이체 회원 등록')
  await field(/^회원 ID/).fill('L0001')
  await field(/^동의 유형/).selectOption({ label: '녹취' })
  const consent = { name: 'consent.mp3', mimeType: 'audio/mpeg', buffer: Buffer.from('consent') }
  await member.locator('input[type=file]').setInputFiles(consent)
  await button('업로드 후 다음').click()
  await member.getByLabel(/^은행/).selectOption({ label: '국민은행 (004)' })
  const typed = { 회원명: patient.name, 계좌번호: '12345678901', 예금주명: patient.name, 생년월일: '520314' }
  // `^` ties the match to the start of the label and leaves its end open, so text after the name
  // does no harm.
  for (const [label, text] of Object.entries(typed))
    await member.getByLabel(new RegExp(`^${label}`)).fill(text)
  await member.getByLabel(/^휴대폰번호/).fill(patient.phone)
  await member.getByLabel(/^주문서 연결/).click()
  await page.getByPlaceholder('이름 또는 연락처로 검색').fill(patient.name)
  await button(/^윤해솔/).click()
  await member.getByRole('button', { name: '회원 등록' }).click()
  await acknowledge('회원 등록 완료')
  await button('회원 등록 상태 ⟳').click()
  await row('L0001').getByText('정상등록').waitFor()

  await button('출금 관리').click()
  const withdrawals = dialog('CMS 출금 관리')
  await withdrawals.getByLabel(/^회원 선택/).selectOption({ label: '윤해솔 (L0001)' })
  // `readValues` is the app's own reader. It is used here because the server is set to vary the
  // form of its answers.
  const { data: bank } = readValues(await program.ask('GET /thebill/getScheduleInfo'))
  // Takes the first date that the bank offers and puts in the hyphens for the input: '20240315'
  // becomes '2024-03-15'.
  await withdrawals
    .getByLabel(/^출금일/)
    .first()
    .fill(bank.withdraw.dates[0].date.replace(/^(....)(..)/, '$1-$2-'))
  await withdrawals
    .getByLabel(/^출금 금액/)
    .first()
    .fill('12000')
  await withdrawals.getByRole('button', { name: '출금 등록' }).last().click()
  await acknowledge('출금 등록 완료')
  // This withdrawal has to stay pending: when the device is returned in the next test, the page
  // must report exactly one.
  await withdrawals.getByRole('row').filter({ hasText: '12,000원' }).getByText('대기').waitFor()
  await close('CMS 출금 관리')
})

test('the device is inspected and returned; lists, stock and statistics are consistent', async () => {
  await program.open('/claim/dashboard')
  await care('점검대상').getByRole('button', { name: '추가' }).click()
  await dialog('점검대상 추가')
    .getByRole('row')
    .filter({ hasText: patient.name })
    .getByRole('checkbox')
    .check()
  await dialog('점검대상 추가').getByRole('button', { name: '추가' }).click()
  await dialog('점검 정보 입력').getByRole('button', { name: '확인' }).click()
  await care('점검대상').getByRole('combobox', { name: '진행상태' }).click()
  await page.getByRole('option', { name: '완료', exact: true }).click()
  await button('완료 처리').click()
  await dialog('점검 완료 처리').waitFor({ state: 'detached' })

  await care('고객명단').getByRole('row').filter({ hasText: patient.name }).click()
  await page.getByText('회수등록').click()
  await button('선택').click()
  await dialog('대여 상세').getByRole('button', { name: '회수등록' }).click()
  await dialog('CMS 자동이체 해지 보류').getByText('대기 출금 1건').waitFor()
  await button('회수 진행').click()
  await field(/^회수 사유/).selectOption('계약만료')
  await dialog('회수등록').getByRole('button', { name: '회수등록' }).click()
  await acknowledge('회수등록이 완료되었습니다')
  await close('대여 상세')
  await care('해지자').getByRole('row').filter({ hasText: patient.name }).waitFor()
  await care('회수제품점검').getByRole('row').filter({ hasText: 'OXY-1' }).getByText('미점검').waitFor()
  // `count` does not wait, so it must come after the rows in the other two cards have appeared; an
  // earlier look could still find the patient here.
  expect(await care('고객명단').getByRole('row').filter({ hasText: patient.name }).count()).toBe(0)

  const { product } = readValues(await program.ask('POST /searchProductByBarcode', { barcode: 'OXY-1' }))
  // The return has put the single device back into stock.
  expect(product.quantity).toBe(1)
  const { data } = readValues(await program.ask('GET /statistics/dashboard'))
  // The revenue is 120,000 although a debit of 12,000 is pending, so that one is not added. The
  // return brings the active rentals to 0 but leaves the order and the claim counted.
  expect(data.kpi).toMatchObject({ todayRevenue: 120_000, todayOrders: 1, todayClaims: 1, activeRentals: 0 })
  expect(data.topProducts).toMatchObject([{ product_name: '숨결 산소발생기', total_quantity: 1 }])
})
