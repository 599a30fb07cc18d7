/*
 * Enters three orders in one table, sends them, and restarts the program while one of them is
 * still refused. The helpers drive the table through the page of the current program: openTable
 * shows it, pick gives a row its product, and names reads the customer fields back. The module
 * variable program is replaced in the middle of the test, while the userData folder stays the same
 * for both starts and is removed after the last close.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Program } from './program'

/** Many orders are entered in one table. */
const userData = mkdtempSync(join(tmpdir(), 'corvanta-bulk-'))
let program: Program
beforeAll(async () => (program = await Program.start({ userData })))
afterAll(async () => {
  await program?.close()
  rmSync(userData, { recursive: true, force: true })
})

/**
 * These helpers read program on each call, because the restart replaces it. A page kept from the
 * first start would belong to a closed program.
 */
const button = (name: string) => program.page.getByRole('button', { name, exact: true })
const dialog = (title: string) => program.page.getByRole('dialog', { name: title, exact: true })
const row = (position: number) => program.page.locator('.BulkOrderTbody').nth(position - 1)
const names = () =>
  program.page.getByPlaceholder('고객명').evaluateAll((fields) => fields.map((field: any) => field.value))

async function openTable() {
  await button('주문서 입력').click()
  await program.page.getByText('대량 입력').dblclick()
  await row(1).waitFor()
}

/** Selects a product for the row. */
async function pick(position: number, product: string) {
  const { page } = program
  await row(position).getByRole('button', { name: '찾기' }).last().click()
  await page.locator('.PickerFrame').getByRole('row').filter({ hasText: product }).click()
  // The title only has to be in the document, visible or not. Waiting for it before Escape ensures
  // that the choice has reached the row.
  await row(position).getByTitle(product).first().waitFor({ state: 'attached' })
  await page.keyboard.press('Escape')
  await page.locator('.PickerFrame').waitFor({ state: 'detached' })
}

test('a refused order is still there after a restart, and only this one is sent again', async () => {
  await program.signIn()
  await openTable()
  // Arrow down moves to the next row, Enter to the next field.
  for (const name of ['가람', '나래', '다온']) {
    // Nothing is clicked first, so the table must open with the focus in the first name field. The
    // third ArrowDown must stay in row 3, where the number is expected below.
    await program.page.keyboard.type(name)
    await program.page.keyboard.press('ArrowDown')
  }
  await program.page.keyboard.press('Enter')
  await program.page.keyboard.type('L0000000006')
  expect([await names(), await row(3).getByPlaceholder('인정번호/주민번호').inputValue()]).toEqual([
    ['가람', '나래', '다온'],
    'L0000000006',
  ])

  // Only one such device is in stock.
  for (const position of [1, 2]) {
    await pick(position, '가정용 산소발생기 5L')
    await row(position).getByLabel('대여시작일').fill('20260301')
    await row(position).getByLabel('대여종료일').fill('20260331')
  }
  await button('전체 주문 제출').click()
  await dialog('입력 오류').getByText('확인').click()
  await row(3).getByText('품목 필수').waitFor()
  await pick(3, '혈당측정검사지 50매')
  await row(3).getByText('품목 필수').waitFor({ state: 'detached' })
  await button('전체 주문 제출').click()
  await dialog('신규 고객 안내').getByText('주문만 진행').click()
  // Rows 1 and 3 succeed. Row 2 fails because row 1 has taken the device.
  await dialog('대량 주문 부분 완료').getByText('성공: 2건, 실패: 1건').waitFor()
  await program.page.keyboard.press('Escape')
  await row(2).getByText('이미 가람님이 대여 중입니다').waitFor()
  // This edit comes after the refusal, so finding 나래울 after the restart shows that later changes
  // are kept, too.
  await row(2).getByPlaceholder('고객명').fill('나래울')

  await program.page.keyboard.press('Escape')
  await row(1).waitFor({ state: 'detached' })
  await program.close()
  program = await Program.start({ userData })
  await openTable()
  expect(await names()).toEqual(['가람', '나래울', '다온'])
  // The two accepted rows are still listed but locked. Only the refused one can be edited.
  expect(await program.page.getByPlaceholder('고객명').and(program.page.locator(':enabled')).count()).toBe(1)

  await row(2).getByTitle('품목 삭제').click()
  await pick(2, '혈당측정검사지 50매')
  await button('전체 주문 제출').click()
  await dialog('대량 주문 완료').getByText('총 1건의 주문이 성공적으로 제출되었습니다.').waitFor()
  await dialog('대량 주문 완료').getByText('확인').click()
  await row(1).waitFor({ state: 'detached' })
  const listed = program.page.locator('.OrderTableArea tbody tr')
  // Two orders from the first submission and one from the second make 3. Sending the accepted rows
  // again would give more.
  await expect.poll(() => listed.count()).toBe(3)
  await openTable()
  expect(await names()).toEqual(['', '', ''])
}, 120_000)
