/*
 * Drives the claim board and the schedule beside it on one page that is opened once for the whole
 * module. The tests run in order and inherit what the previous one left: the search text, the
 * chosen stage, open messages. The first moves a claim between stages, the second and fourth
 * create claims from the schedule and from the board, and the third empties the list of failures.
 * Most checks poll, as the lists change some time after the click.
 */
import { expect, test } from 'vitest'
import { cutTexts } from '../app/testing/cut-texts'
import { startProgram } from './start-program'

const { program, page, button } = await startProgram({ records: 'year', at: '/claim' })

test('claims are filtered, searched and moved to another stage', async () => {
  const board = page.locator('.BoardCard')
  const rows = board.locator('tbody tr')
  await rows.first().waitFor()
  expect(await rows.count()).toBe(10)
  // Addresses are useful only with their street.
  expect(await cutTexts(rows.locator('.patient'))).toEqual([])

  // Basic recipients have their own stages and columns.
  await page.getByRole('tab', { name: /^기초/ }).click()
  await expect.poll(() => board.innerText()).toContain('신청여부')
  await board.getByRole('button', { name: /서류 준비/ }).click()
  // Polling until no completed claim is listed ensures that the count taken next belongs to the
  // new stage and not to the previous list.
  await expect.poll(() => rows.allInnerTexts()).not.toContainEqual(expect.stringContaining('청구완료'))
  const prepared = await rows.count()
  const name = await rows.first().locator('.PatientName').innerText()

  await board.getByRole('searchbox').fill(name)
  // Typing alone must not filter, so the count is unchanged until Enter is pressed.
  expect(await rows.count()).toBe(prepared)
  await board.getByRole('searchbox').press('Enter')
  await expect.poll(() => rows.count()).toBe(1)

  await button('진행단계').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('변경할 진행단계').selectOption({ label: '서류전송' })
  await button('일괄 변경').click()
  await page.getByText('성공: 1건').waitFor()
  await button('확인').click()
  // The search and the stage filter both stay in force, so the moved patient disappears here and
  // is found alone under the next stage.
  await expect.poll(() => board.innerText()).toContain('선택한 조건에 맞는 환자가 없습니다.')
  await board.getByRole('button', { name: /서류 전송/ }).click()
  await expect.poll(() => rows.first().innerText()).toContain('서류전송')

  // Opening an order from its row does not change the board.
  await rows.first().locator('.PatientName').click()
  await page.getByRole('dialog', { name: '주문서' }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => rows.count()).toBe(1)
})

test('a claim due in the calendar is created once, even if the response is lost', async () => {
  const table = page.locator('.ScheduleTable')
  // Paused therapies get no claims.
  const rows = table.locator('tbody tr').filter({ hasNotText: '중지' })
  await page.getByLabel('표시할 일정').selectOption({ label: '청구 예정' })
  await table.getByLabel('청구 일정 월').selectOption({ label: '전체' })
  await expect.poll(() => rows.allInnerTexts()).toContainEqual(expect.stringContaining('청구예정'))
  await page.locator('.BoardCard').getByRole('tab', { name: /^전체/ }).click()
  const first = await rows.first().innerText()
  // The counter shows two numbers, patients and claims. A text such as "12 / 30" is split into
  // "12" and "30", and 30 is returned.
  const claims = async () => Number((await page.locator('.StageCount').first().innerText()).split(' / ')[1])
  const before = await claims()

  // The answer to the next such request is lost, and the button is clicked twice. Either could
  // produce a second claim, which the exact count before + 1 would reveal.
  await program.next('POST /oxygenClaimData', { lost: true })
  await rows.first().getByTitle('청구 이력 생성').click()
  await page.getByRole('button', { name: '생성', exact: true }).dblclick()
  await page.getByText('다음 청구 이력이 생성되었습니다.').waitFor()
  // The whole text of the row is compared, so the row counts as gone once any part of it has
  // changed.
  await expect.poll(() => rows.allInnerTexts()).not.toContain(first)
  expect(await claims()).toBe(before + 1)
})

test('deleting all failed claims closes their list', async () => {
  const board = page.locator('.BoardCard')
  await board.getByRole('button', { name: /청구 실패/ }).click()
  await board.getByRole('button', { name: '전체 삭제' }).click()
  // The active tab is checked instead of the rows, since an emptied list that stayed open would
  // have no rows either.
  await expect.poll(() => board.locator('.StageTab.active').innerText()).toContain('환자 수 / 이력 수')
})

test('after a new claim has moved its patient up, the focus is on no button of the patient who took the row', async () => {
  // The preceding test ends without pressing this button, and the search of the first test may
  // still narrow the board.
  await button('확인').click()
  await page.locator('.BoardCard').getByRole('searchbox').fill('')
  const rows = page.locator('.BoardCard tbody [data-row]')
  await expect.poll(() => rows.count()).toBe(10)
  // The schedule still shows future claims only.
  const due = await page.locator('.ScheduleTable [data-row] td:nth-child(2)').allInnerTexts()
  const names = await rows.locator('.PatientName').allInnerTexts()
  // Takes the lowest row whose patient is also in the schedule. With the names A, B, C and only B
  // due, this is 1. Row 0 could not move up, and -1 means that none was found, so both are refused
  // below.
  const at = names.findLastIndex((name) => due.some((one) => one.trim() === name.trim()))
  expect(at).toBeGreaterThan(0)
  await rows.nth(at).getByTitle('다음 청구 이력 생성').click()
  const message = page.getByText('다음 청구 이력이 생성되었습니다.')
  await message.waitFor()
  // The locator is resolved anew on each use, so the same index now means the patient who took the
  // place.
  await expect.poll(() => rows.nth(at).innerText()).not.toContain(names[at])
  // While the message is shown, the focus may not have settled yet, and the check below could pass
  // too early.
  await message.waitFor({ state: 'detached' })
  // Enter would create a claim for that patient, too.
  expect(await rows.nth(at).locator(':focus').count()).toBe(0)
})
