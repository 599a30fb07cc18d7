import { afterAll, beforeAll, expect, test } from 'vitest'
import { Program } from './program'

let program: Program
beforeAll(async () => {
  program = await Program.start({ records: 'year' })
  await program.signIn()
  await program.open('/claim')
})
afterAll(() => program?.close())

test('claims are found, brought to another stage together, and shown so on the whole page', async () => {
  const { page } = program
  const board = page.locator('.BoardCard')
  const rows = board.locator('tbody tr')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await rows.first().waitFor()
  expect(await rows.count()).toBe(10)

  // The flow of basic recipients has stages and columns of its own.
  await page.getByRole('tab', { name: /^기초/ }).click()
  await expect.poll(() => board.innerText()).toContain('신청여부')
  await board.getByRole('button', { name: /서류 준비/ }).click()
  await expect.poll(() => rows.allInnerTexts()).not.toContainEqual(expect.stringContaining('청구완료'))
  const prepared = await rows.count()
  const name = await rows.first().locator('.PatientName').innerText()

  await board.getByRole('searchbox').fill(name)
  expect(await rows.count()).toBe(prepared)
  await board.getByRole('searchbox').press('Enter')
  await expect.poll(() => rows.count()).toBe(1)

  await button('진행단계').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('변경할 진행단계').selectOption({ label: '서류전송' })
  await button('일괄 변경').click()
  await page.getByText('성공: 1건').waitFor()
  await button('확인').click()
  await expect.poll(() => board.innerText()).toContain('선택한 조건에 맞는 환자가 없습니다.')
  await board.getByRole('button', { name: /서류 전송/ }).click()
  await expect.poll(() => rows.first().innerText()).toContain('서류전송')

  // The order opens from its row, and the board is still as it was left.
  await rows.first().locator('.PatientName').click()
  await page.getByRole('dialog', { name: '주문서' }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => rows.count()).toBe(1)
})
