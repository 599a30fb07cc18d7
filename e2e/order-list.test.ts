/*
 * Checks which settings of the order list outlive the program and which a reload clears. The test
 * places four orders with the same date, narrows and sorts the list, restarts the program on the
 * same user data folder, and then reloads the page with F5. The folder is made here, so that it
 * survives `close` and is deleted after the last program has ended.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Program } from './program'

/** The order list after a restart and after a reload. */
const userData = mkdtempSync(join(tmpdir(), 'corvanta-orders-'))
let program: Program
beforeAll(async () => (program = await Program.start({ userData })))
afterAll(async () => {
  await program?.close()
  rmSync(userData, { recursive: true, force: true })
})

const today = () => new Date().toLocaleDateString('sv-SE', { timeZone: 'Asia/Seoul' })

/** Creates old orders: the first one for diabetes, the others for oxygen. */
async function placeOrders(...names: string[]) {
  for (const [index, name] of names.entries()) {
    // Names 2 to 4 become oxygen orders, hence the tab '산소 3'.
    const rental_type = index === 0 ? 'd' : 'o'
    await program.ask('POST /order', { name, rental_type, orderdate: '2024-03-05', products: [] })
  }
}

test('a restart keeps period, tab and sorting; a reload resets them', async () => {
  await placeOrders('정다솜', '나하늘', '가바다', '다가람')
  await program.signIn()
  // `page` is replaced after the restart. The helpers below read it at the time of the call, so
  // they follow to the new page.
  let { page } = program
  const names = () => page.locator('.OrderTableArea tbody tr td:nth-child(3)').allInnerTexts()
  const shown = (...expected: string[]) => expect.poll(names, { timeout: 10_000 }).toEqual(expected)
  const tab = () => page.locator('.OrderTableButtonArea [aria-selected=true]').innerText()
  const range = () =>
    page.locator('.DatepickerWrapper input').evaluateAll((fields) => fields.map((one: any) => one.value))

  // The orders are from 2024, outside the period shown at first.
  await shown()
  await page.getByRole('button', { name: '전체', exact: true }).click()
  await shown('다가람', '가바다', '나하늘', '정다솜')
  await page.getByRole('tab', { name: '산소 3' }).click()
  await shown('다가람', '가바다', '나하늘')
  await page.getByText('구분: 산소').waitFor()
  const byName = page.getByRole('button', { name: '고객명' })
  // Three clicks go through ascending, descending and unsorted, where the order placed last comes
  // first.
  await byName.click()
  await shown('가바다', '나하늘', '다가람')
  await byName.click()
  await shown('다가람', '나하늘', '가바다')
  await byName.click()
  await shown('다가람', '가바다', '나하늘')

  await program.close()
  program = await Program.start({ userData })
  ;({ page } = program)
  await shown('다가람', '가바다', '나하늘')
  expect([await tab(), await range()]).toEqual([
    expect.stringContaining('산소'),
    ['1999-01-01', '2099-01-01'],
  ])

  const questions: string[] = []
  page.on('dialog', (dialog) => questions.push(dialog.type()))
  await Promise.all([page.waitForEvent('load'), page.keyboard.press('F5')])
  expect(questions).toEqual([])
  await page.locator('.OrderTable').waitFor()
  const [year, month] = today().split('-').map(Number)
  // Day 0 of the next month is the last day of this one, as `month` counts from 1: 2024 and 2 give
  // 2024-02-29.
  const monthEnd = new Date(Date.UTC(year, month, 0)).toISOString().slice(0, 10)
  expect([await tab(), await range()]).toEqual([expect.stringContaining('전체'), [today(), monthEnd]])
  await shown()
}, 120_000)
