/*
 * Splits, merges, deletes, restores and exports orders through the order list and checks the list
 * after each change. `placeOrders` prepares three orders in March 2024 through the server. The
 * tests share them and have to run in order: split and merge leave two orders, the trash test puts
 * back the one it deletes, and the workbook is compared with those two.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { read, utils } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { eventually, type Program } from './program'
import { startProgram } from './start-program'

/** Operations on orders of the list. */
const { program, page, button, dialog } = await startProgram({ prepare: placeOrders })

/** A customer has two devices on one order and one on another. A namesake has the third order. */
async function placeOrders({ ask }: Program) {
  const place = async (number: string, orderdate: string, ...units: string[]) => {
    const products = []
    for (const barcode of units) {
      const oxygenType = barcode.startsWith('H') ? '가정용' : '휴대용'
      const unit = { productNumber: barcode, productName: `발생기 ${barcode}`, oxygenType }
      await ask('POST /bulkRegisterOxygen', { products: [unit] })
      // The order line needs the unit's `num` as its id. The server gives it out, so the unit is
      // registered first and then looked up by its barcode.
      const { product } = await ask('POST /searchProductByBarcode', { barcode })
      products.push({
        id: product.num,
        quantity: 1,
        selected_target: '대여',
        rentprice: 100_000,
        options: { bcode: [barcode] },
      })
    }
    return ask('POST /order', { name: '김하늘', number, rental_type: 'o', orderdate, products })
  }
  const { orderId } = await place('5203142000001', '2024-03-01', 'H-1', 'P-1')
  // The split page lists the order by this claim: '동시접수 (청구정보저장)' is its receipt type and status.
  const claim = { receiptType: '동시접수', status: '청구정보저장' }
  await ask('POST /oxygenClaimData', { orderId, name: '김하늘', ...claim })
  await place('5203142000001', '2024-03-05', 'P-2')
  await place('4809021000002', '2024-03-09', 'P-3')
}

async function manage(what: string) {
  await button('주문서 관리').click()
  await page.getByRole('radio', { name: what }).dblclick()
}
/** Date and items of the listed orders. */
const shown = (...expected: string[]) =>
  expect
    .poll(
      async () => {
        const cells = page.locator('.OrderTableArea tbody tr td:is(:nth-child(2), :nth-child(5))')
        const texts = await cells.allInnerTexts()
        // Date and item cells alternate in one flat list. Even positions are dates and take the
        // text after them; odd ones give nothing: ['2024-03-09', '발생기 P-3'] becomes '2024-03-09
        // 발생기 P-3'.
        return texts.flatMap((text, index) => (index % 2 ? [] : `${text} ${texts[index + 1]}`))
      },
      { timeout: 10_000 },
    )
    .toEqual(expected)

test('an order is split, and merged again into a selected order', async () => {
  await button('전체').click()
  await shown('2024-03-09 발생기 P-3', '2024-03-05 발생기 P-2', '2024-03-01 발생기 H-1 외 1개')

  await manage('주문서 분리')
  await button('선택한 주문서 분리').click()
  await page.getByText('분리할 주문서를 1개 이상 선택해주세요.').waitFor()
  await page.getByText('동시접수 (청구정보저장)').click()
  await button('선택한 주문서 분리').click()
  await button('분리').click()
  await dialog('분리 완료').getByText('1건 중 1건이 새 주문서로 분리되었습니다.').waitFor()
  await button('확인').click()
  const apart = ['2024-03-09 발생기 P-3', '2024-03-05 발생기 P-2']
  // Both parts keep the date of the original order.
  await shown(...apart, '2024-03-01 발생기 P-1', '2024-03-01 발생기 H-1')

  await manage('주문서 병합')
  // The namesake's order is not offered.
  await page.getByText('0 / 1개').waitFor()
  const all = page.getByRole('checkbox', { name: '전체선택' })
  await all.check()
  await button('선택한 주문서 병합').click()
  const row = (device: string) => dialog('병합 대상 선택').locator('.row', { hasText: device })
  const kept = () => dialog('병합 대상 선택').locator('.row:has(:checked)').innerText()
  expect(await kept()).toContain('발생기 H-1')
  // H-1 is the preselected target. Leaving it out has to move the choice to P-2, and with two
  // orders left no further one may be left out, since a merge needs two.
  await row('발생기 H-1').getByRole('button', { name: '병합에서 제외' }).click()
  expect(await kept()).toContain('발생기 P-2')
  expect(await row('발생기 P-1').getByRole('button').isDisabled()).toBe(true)
  await button('이전으로').click()

  // Going back drops the selection, so the group has to be ticked again.
  expect(await all.isChecked()).toBe(false)
  await all.check()
  await button('선택한 주문서 병합').click()
  await row('발생기 P-2').click()
  await button('병합 진행').click()
  await dialog('병합 완료').getByText('1개 그룹 중 1개가 병합되었습니다.').waitFor()
  await button('확인').click()
  // P-2 was chosen as the target, so its date remains. One named device and '외 2개' make the three
  // merged ones; which of them is named is left open.
  await shown('2024-03-09 발생기 P-3', expect.stringMatching(/^2024-03-05 .* 외 2개$/))
})

test('deleted orders can be restored from the trash', async () => {
  await button('주문서 삭제').click()
  await page.getByText('삭제할 주문서를 선택해주세요.').waitFor()
  await button('확인').click()
  // The list shows the newest order first, so this is the one of 2024-03-09.
  await page.locator('.OrderTable tbody .tick input').first().check()
  await button('주문서 삭제').click()
  await button('삭제').click()
  await page.getByText('총 1개 중 1개의 주문서가 휴지통으로 이동되었습니다.').waitFor()
  await button('확인').click()
  await shown(expect.stringMatching(/^2024-03-05/))

  await page.getByRole('button', { name: '휴지통' }).click()
  await page.locator('.TrashCard', { hasText: '2024-03-09' }).click()
  await button('복원 (1)').click()
  await button('복원').click()
  await page.getByText('1건의 주문서가 복원되었습니다.').waitFor()
  await button('확인').click()
  await shown('2024-03-09 발생기 P-3', expect.stringMatching(/^2024-03-05/))
})

test('the orders of the period are saved as a workbook', async () => {
  await button('엑셀 다운로드').click()
  await button('선택').click()
  await page.getByText('전체 주문서 2건이 저장되었습니다.').waitFor()
  const [name] = await eventually(() => readdirSync(program.downloads), 'the workbook')
  expect(name).toMatch(/^전체_주문서_\d{8}\.xlsx$/)
  const book = read(readFileSync(join(program.downloads, name)))
  const rows = utils.sheet_to_json<Record<string, unknown>>(book.Sheets[book.SheetNames[0]])
  // The merged order is one row with a text for its three quantities, while a single quantity is a
  // number.
  expect(rows.map((row) => [row['주문일자'], row['고객명'], row['구분'], row['수량']])).toEqual([
    ['2024-03-09', '김하늘', '산소발생기', 1],
    ['2024-03-05', '김하늘', '산소발생기', '1,1,1'],
  ])
})
