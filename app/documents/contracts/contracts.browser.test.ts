import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

/** The dialog "계약 서류" in a browser, with the mock server. */
const { page, server, open, button, dialog } = await startPage()
const window = dialog('계약 서류')

const item = { category: '', subcategory: '산소발생기', model: '', insuranceCode: '' }
const device = (kind: string, name: string, barcode: string) => ({
  item: { ...item, kind, name },
  trade: '대여',
  price: 120_000,
  quantity: 1,
  units: [{ barcode, size: '', note: '' }],
})
const order = {
  orderId: 1,
  kind: 'oxygen',
  customer: {
    name: '남궁 알렉산드라 김하늘별님이',
    number: '5001012000001',
    phone1: '01012345678',
    address: '경기도 성남시 분당구 판교역로 235번길 16-23',
    addressdetail: '에이치스퀘어 엔동 7층 701호 (삼평동, 판교테크노밸리 입주기업 지원센터)',
    rental_start: '2026-11-20',
    rental_end: '2027-11-19',
  },
  lines: [
    device('가정용', '숨결 가정용 산소발생기 HC-500 프리미엄 5리터', 'H-2024-000123-45'),
    device('휴대용', '숨결 휴대용 산소발생기 P2 경량형', 'P-2024-000456-78'),
  ],
}

/** Prints the contract. `cut` is the number of pages whose text doesn't fit. */
async function printed() {
  const copying = await page.evaluateHandle<typeof import('@/shell/papers/printed')>(
    `import('/shell/papers/printed.ts')`,
  )
  const html = await copying.evaluate(({ copyPaper, printedDocument }) =>
    printedDocument([copyPaper(document.querySelector<HTMLElement>('.modal-content .Paper')!)], '계약서'),
  )
  const sheet = await page.context().newPage()
  await sheet.setContent(html)
  const bytes = await sheet.pdf({ preferCSSPageSize: true })
  const seen = await sheet.evaluate(() => ({
    cut: [...document.querySelectorAll('.Sheet')].filter(
      ({ scrollHeight, clientHeight }) => scrollHeight > clientHeight + 1,
    ).length,
    /** Of all letters, in pixels. */
    smallest: Math.min(
      ...[...document.querySelectorAll<HTMLElement & { currentCSSZoom: number }>('.content *')]
        .filter(({ textContent }) => textContent?.trim())
        .map((element) => parseFloat(getComputedStyle(element).fontSize) * element.currentCSSZoom),
    ),
    text: document.body.innerText.replace(/\s+/g, ' '),
    signatures: document.images.length,
  }))
  await sheet.close()
  return { ...seen, pages: bytes.toString('latin1').match(/\/Type \/Page\b/g)?.length }
}

test('saving the claim form keeps edits of the contract, and changes by colleagues', async () => {
  const { records } = server.as()
  const { num: orderId } = records.add('orders', { name: order.customer.name })
  const { num } = records.add('assistance_claims', {
    order_id: orderId,
    assistance_device_category: '3101 보청기',
    model_name: 'GD-H1',
    device_lr: '좌',
  })
  await open('contract-documents', { ...order, orderId, kind: 'assistance', lines: [] })
  const show = (paper: string) => window.locator('select').selectOption({ label: paper })
  const save = async (label: string, text: string) => {
    await window.getByLabel(label, { exact: true }).fill(text)
    await window.getByRole('button', { name: '저장', exact: true }).click()
    await dialog('저장 완료').waitFor()
    await dialog('저장 완료').waitFor({ state: 'detached' })
  }
  await show('보청기 표준계약서')
  await window.getByLabel('합계', { exact: true }).fill('1,000')
  await show('보조기기 급여비 지급청구서')
  records.change('assistance_claims', num, { model_name: 'GD-H2' })
  // A lost response must not require an action of the user.
  server.next('PUT /assistanceClaimData/:num', { lost: true })
  await save('제조번호', 'S-1')
  await save('표준코드', 'A-1')
  expect(records.get('assistance_claims', num)).toMatchObject({
    assistance_device_category: '3101 보청기',
    model_name: 'GD-H2',
    product_serial_number: 'S-1',
    standard_code: 'A-1',
  })
  await show('보청기 표준계약서')
  expect(await window.getByLabel('합계', { exact: true }).textContent()).toBe('1,000')
  expect(await window.getByLabel('좌측 모델명').textContent()).toBe('GD-H2')
  await window.getByTitle('닫기').click()
  await button('닫기').last().click()
  await window.waitFor({ state: 'detached' })
})

test('a contract with long names and two devices fits on one sheet, with edits from hidden pages', async () => {
  await open('contract-documents', order)
  await window.getByRole('button', { name: '4', exact: true }).click()
  await window.getByLabel('환자와의 관계').fill('배우자')
  await window.getByLabel('계약자 성명').fill('이보호')
  await window.getByRole('button', { name: '1', exact: true }).click()
  // The blanks of hidden pages are no tab stops: the focus would leave the window.
  await window.getByLabel('계좌번호').first().press('Tab')
  expect(await window.evaluate((one) => one.contains(document.activeElement))).toBe(true)
  const { text, ...sheet } = await printed()
  expect(sheet).toEqual({ cut: 0, pages: 1, signatures: 0, smallest: 9 })
  for (let number = 1; number <= 12; number++) expect(text).toContain(`제${number}조(`)
  expect(text).toMatch(/성명: 이보호.*환자 성명: 남궁 알렉산드라 김하늘별님이 환자와의 관계: 배우자/)
  expect(text).toMatch(/☑ 가정용 .*H-2024-000123-45.*☑ 휴대용 .*P-2024-000456-78/)
})

test('a stored signature is shown again, and disappears from all documents after its deletion', async () => {
  const stored = () =>
    server.as().records.list('patient_signatures', { patient_name: order.customer.name }).length
  const pad = dialog('서명')
  await window.getByRole('button', { name: '서명', exact: true }).click()
  // Saving an empty pad without a stored signature deletes nothing.
  await pad.getByRole('button', { name: '저장' }).click()
  await page.getByText('서명을 입력해주세요.').waitFor()
  await button('확인').click()
  await pad.locator('canvas').click()
  await pad.getByRole('button', { name: '저장' }).click()
  await expect.poll(stored).toBe(1)
  await window.getByTitle('닫기').click()
  await button('닫기').last().click()
  await window.waitFor({ state: 'detached' })

  await open('contract-documents', order)
  await window.locator('.SignHere img').first().waitFor({ state: 'attached' })
  expect((await printed()).signatures).toBe(1)
  await window.getByRole('button', { name: '4', exact: true }).click()
  const name = (await window.getByLabel('계약자 성명').boundingBox())!
  const picture = (await window.locator('.SignHere img:visible').boundingBox())!
  expect(name.x + name.width).toBeLessThanOrEqual(picture.x)
  await window.getByRole('button', { name: '서명', exact: true }).click()
  await pad.getByRole('button', { name: '지우기' }).click()
  await pad.getByRole('button', { name: '저장' }).click()
  await expect.poll(stored).toBe(0)
  expect((await printed()).signatures).toBe(0)
})

test('an authorisation without account is named; Escape cancels editing its period and keeps the dialog open', async () => {
  await window.locator('select').selectOption({ label: '요양비 지급 청구 위임장' })
  const isMissing = window.getByText('회사의 수령 계좌가 비어 있습니다.')
  expect(await isMissing.count()).toBe(0)
  await window.getByLabel('계좌번호', { exact: true }).last().fill('')
  await isMissing.waitFor()
  const period = window.getByText('2026년 11월 20일부터 2031년 11월 19일까지 (최장 5년)')
  await period.click()
  await page.keyboard.type('2026-12-01', { delay: 60 })
  await page.keyboard.press('Escape')
  await period.waitFor()
  expect(await window.isVisible()).toBe(true)
})
