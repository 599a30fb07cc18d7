import type { BasicRecipient } from '@bridge/server'
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

/** The dialogs with documents of oxygen patients keep edits, and show no data of others. */
const { page, server, open, button, dialog, field } = await startPage()
const { records } = server.as()
const NUMBER = '5201011234567'

const order = records.add('orders', { name: '김하늘', number: NUMBER, kind: 'oxygen', phone1: '01011112222' })
const claim = {
  order_id: order.num,
  name: '김하늘',
  number: NUMBER,
  phone: '01011112222',
  receipt_type: '가정용',
}
for (const month of ['01', '02'])
  records.add('oxygen_claims', {
    ...claim,
    home_start_date: `2026-${month}-01`,
    home_end_date: `2026-${month}-28`,
  })
const stored = records.add('basic_recipients', { patient_name: '김하늘', guarantee_institution: '수원시청' })
const recipient = { ...stored, order_id: order.num, receipt_type: '가정용' }
const close = () => button('닫기').last().click()

test('ticking and saving keep other edits; changing the round asks first', async () => {
  await open('care-cost-claim', { recipient })
  await field('청구인 전화번호').fill('010-9999-8888')
  await field('보장기관명').fill('화성시청')
  await page.getByText('[ ]입원').click()
  await button('확인').click()
  await button('저장').click()
  await dialog('저장 완료').waitFor()
  expect(records.get('basic_recipients', stored.num)).toMatchObject({
    guarantee_institution: '화성시청',
    visit_type: 1,
    // The form shows the company's account, but the recipient's record doesn't get it.
    bank_name: null,
  })
  await dialog('저장 완료').waitFor({ state: 'detached' })
  expect(await field('청구인 전화번호').textContent()).toBe('010-9999-8888')

  const rounds = page.getByRole('combobox', { name: '청구 차수' })
  const period = () => field('가정용 청구기간').textContent()
  await rounds.click()
  await page.locator('.OptionItem').last().click()
  await button('바꾸기').click()
  await expect.poll(period).toBe('2026.01.01 ~ 2026.01.28')
  expect(await field('보장기관명').textContent()).toBe('화성시청')
  expect(await field('청구인 전화번호').textContent()).toBe('010-1111-2222')

  // Changing the round keeps ticks, so it doesn't ask.
  await page.getByText('[ ]외래').click()
  await button('확인').click()
  await rounds.click()
  await page.locator('.OptionItem').first().click()
  await expect.poll(period).toBe('2026.02.01 ~ 2026.02.28')
  await close()
})

test("the provider's row shows the company's account, and the patient's account stays stored", async () => {
  const account = { bank_name: '농협', account_number: '301-77', account_holder: '김하늘' }
  records.change('basic_recipients', stored.num, account)
  await open('care-cost-claim', { recipient })
  expect(await field('예금계좌번호').textContent()).toBe('301-77')
  await page.getByRole('checkbox', { name: /제공업체 계좌/ }).click()
  await button('확인').click()
  await expect.poll(() => field('예금계좌번호').textContent()).not.toBe('301-77')
  records.change('basic_recipients', stored.num, { medical_aid_institution: '한빛의원' })
  await field('보장기관명').fill('오산시청')
  await button('저장').click()
  await dialog('저장 완료').waitFor()
  expect(records.get('basic_recipients', stored.num)).toMatchObject({
    ...account,
    guarantee_institution: '오산시청',
    medical_aid_institution: '한빛의원',
  })
  await close()
})

test('the tax invoice of a round covers the whole amount, and is shown again after viewing another round', async () => {
  const { num: order_id } = records.add('orders', { name: '한여울', kind: 'oxygen' })
  for (const month of ['01', '02'])
    records.add('oxygen_claims', {
      order_id,
      name: '한여울',
      number: NUMBER,
      receipt_type: '가정용',
      home_start_date: `2026-${month}-01`,
      home_end_date: `2026-${month}-28`,
    })
  const { num } = records.add('basic_recipients', { patient_name: '한여울' })
  await open('care-cost-claim', { recipient: { num, patient_name: '한여울', order_id } })
  await page.getByRole('tab', { name: '전자세금계산서' }).click()
  await button('세금계산서 발행').click()
  const issuance = dialog('세금계산서·현금영수증 발행')
  await issuance.getByRole('button', { name: '발행', exact: true }).click()
  await button('나중에 자동 전송').click()
  await issuance.getByRole('button', { name: '발행 취소' }).waitFor()
  await issuance.getByTitle('닫기').click()
  const invoice = page.frameLocator('.TaxInvoiceView iframe')
  await invoice.getByText('120,000원').waitFor()

  const showRound = async (round: RegExp) => {
    await page.getByRole('combobox', { name: '청구 차수' }).click()
    await page.locator('.OptionItem').filter({ hasText: round }).click()
  }
  await showRound(/26\.01\.01/)
  await page.getByText('발행된 세금계산서가 없습니다').waitFor()
  await showRound(/26\.02\.01/)
  await invoice.getByText('120,000원').waitFor()
  await close()
})

test('after a cancelled message or a print of the contract, closing asks about edits of the claim form', async () => {
  await open('care-cost-claim', { recipient })
  await field('청구인 전화번호').fill('010-9999-8888')
  await button('발송').click()
  const message = dialog('문자 발송')
  await message.getByRole('button', { name: '취소' }).click({ timeout: 50_000 })
  await message.waitFor({ state: 'detached' })
  await close()
  await page.getByText('저장하지 않고 닫을까요?').waitFor()
  await button('계속 작성').click()
  await button('인쇄').click()
  const choice = dialog('인쇄 문서 선택')
  for (const side of ['앞쪽', '뒤쪽']) await choice.getByLabel(`(${side})`).uncheck()
  await button('미리보기').click()
  const preview = dialog('인쇄 미리보기')
  await preview.getByText('1페이지', { exact: true }).waitFor({ timeout: 50_000 })
  await preview.getByRole('button', { name: '인쇄' }).click()
  await preview.waitFor({ state: 'detached' })
  await close()
  await page.getByText('저장하지 않고 닫을까요?').waitFor()
  await close()
})

test('documents of many recipients are one PDF in their order, and unreadable ones are reported', async () => {
  const lost = { ...recipient, num: 0, patient_name: '이바다', order_id: 999_999 }
  const without = { ...recipient, patient_name: '박노을' }
  await page.route('**/oxygenClaimData/999999*', (route) => route.fulfill({ status: 400, json: {} }))
  const [making, reading] = await Promise.all([
    page.evaluateHandle<typeof import('./care-cost/recipient-papers')>(
      `import('/documents/care-cost/recipient-papers.ts')`,
    ),
    page.evaluateHandle<typeof import('@/core/files/pdf')>(`import('/core/files/pdf.ts')`),
  ])
  const made = await page.evaluate(
    async ([{ makeRecipientPapers }, { openPdfDocument }, recipients]) => {
      const { pdf, ...rest } = await makeRecipientPapers(
        '묶음.pdf',
        recipients,
        ['claim', 'contract'],
        async ({ patient_name }) => {
          if (patient_name === '박노을') throw new Error('no prescription')
          return []
        },
      )
      return { ...rest, pages: (await openPdfDocument(pdf!)).numPages }
    },
    [making, reading, [recipient, lost, without, recipient] as unknown as BasicRecipient[]] as const,
  )
  expect(made).toMatchObject({
    pages: 6,
    outcome: {
      total: 4,
      done: 2,
      failures: [expect.stringMatching(/^이바다: /), '박노을: 첨부 서류를 불러오지 못했습니다.'],
    },
  })
})

test('drafts for the power company are restored for the same patient and order, and stored encrypted', async () => {
  const of = (name: string, number: string, orderId = order.num) => ({
    orderId,
    kind: 'oxygen',
    customer: { name, number, phone1: '', address: '', addressdetail: '', guardname: '', guardtarget: '' },
    lines: [],
    prescription: { start: '', end: '' },
    prescriptions: [],
  })
  await open('electricity-discount', of('김하늘', NUMBER))
  await page
    .getByText('□ 대가족')
    .or(page.getByText('대가족', { exact: true }))
    .first()
    .click()
  await field('전기사용장소').first().fill('수원시 어딘가 1')
  // Without a name there is no place for a signature.
  const seals = page.locator('.Seal .SignHere')
  const count = await seals.count()
  await field('신청인 서명').fill('')
  await expect.poll(() => seals.count()).toBeLessThan(count)
  await close()

  for (const other of [of('이바다', '6001011234567'), of('김하늘', NUMBER, order.num + 1)]) {
    await open('electricity-discount', other)
    expect(await field('전기사용장소').first().textContent()).toBe('')
    await close()
  }
  const corrected = of('김하늘', NUMBER)
  corrected.customer.phone1 = '01099998888'
  await open('electricity-discount', corrected)
  await page.getByText('수원시 어딘가 1').waitFor()
  expect(await field('휴대전화번호').textContent()).toBe('010-9999-8888')
  const storage = await page.evaluate(() => JSON.stringify(localStorage))
  expect(storage).toContain('elec_form_v7_')
  expect(storage).not.toMatch(/520101|data:image/)
})
