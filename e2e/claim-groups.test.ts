/*
 * Sorts one patient's claim into folders through the page, after enterClaim has created the order
 * and the claim by direct requests. The single test is one chain: each step needs the folder names
 * and the content that the step before it left behind.
 */
import { expect, test } from 'vitest'
import type { Program } from './program'
import { startProgram } from './start-program'

/** Claims are sorted into folders and commented. */
const { page } = await startProgram({ at: '/claim/group', prepare: enterClaim })

async function enterClaim({ ask }: Program) {
  const name = '나하늘'
  // The claim refers to its order by this id, so the order has to be created first.
  const { orderId } = await ask('POST /order', { name, rental_type: 'o', products: [] })
  await ask('POST /oxygenClaimData', {
    orderId,
    name,
    receiptType: '가정용',
    homeStartDate: '2026-03-05',
    homeCount: '3차',
    status: '청구등록',
  })
}

test('a patient is added to a folder, moved, commented, and removed with the folder', async () => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const card = (name: string) => page.getByRole('region', { name, exact: true })

  await page.getByRole('tab', { name: '폴더' }).click()
  await press('새 폴더 추가')
  await card('새 폴더 1').getByTitle('이름 변경').click()
  // The text goes to whatever has the focus, so the rename button must focus the name field and
  // let typing replace the old name.
  await page.keyboard.type('보류')
  await page.keyboard.press('Enter')
  // The new folder is expected as 새 폴더 2, although 새 폴더 1 has been renamed by now.
  await press('새 폴더 추가')
  await card('보류').getByRole('button', { name: '환자 추가' }).click()
  await page.getByPlaceholder('환자명 검색...').fill('나하늘')
  await page.getByRole('dialog').getByText('나하늘').click()
  await press('추가')
  await page.getByText('1명의 환자가 추가되었습니다.').click()
  await page.keyboard.press('Escape')

  await card('보류').getByTitle('복사/이동').click()
  await page.getByRole('menuitem', { name: '폴더로 이동' }).click()
  await page.getByRole('menuitem', { name: '새 폴더 2' }).click()
  // An empty source folder distinguishes a move from a copy.
  await card('보류').getByText('비어있음').waitFor()
  await card('새 폴더 2').getByTitle('클릭하여 댓글 보기/작성').click()
  await page.getByPlaceholder('댓글을 입력하세요...').fill('서류 대기')
  await page.keyboard.press('Enter')
  await card('새 폴더 2').locator('li', { hasText: '서류 대기' }).waitFor()

  await card('새 폴더 2').getByTitle('폴더 삭제').click()
  await page.getByText('"새 폴더 2" 폴더에 1명의 환자가 있습니다. 모두 삭제하시겠습니까?').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '삭제' }).click()
  await expect.poll(() => card('새 폴더 2').count()).toBe(0)
  // The month tab still counts 1, so deleting the folder with its patient has not deleted the
  // claim.
  await page.getByRole('tab', { name: '월별 (1)' }).click()
})
