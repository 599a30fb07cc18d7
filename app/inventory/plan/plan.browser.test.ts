/*
 * Operates the warehouse plan in a real browser and compares what the test server has stored
 * afterwards. One page and one server serve all tests, and the stored plan carries over, so the
 * tests depend on their order: the second edits the shelf that the first saved, and the third
 * needs the plan closed by the second. The helpers act as the user with mouse and keyboard, while
 * a colleague's saves go straight to the server, behind the open page.
 */
import type { DrawingNode, ShelfNode } from '@bridge/server'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import type { TestServer } from '../../../server/testing/server'
import { startPage } from '@/testing/start-page'

const shelf = { id: 'shelf_1', isShelf: true, shelfName: 'A', rows: 1, cols: 2, cellMap: { '0_0': '나-1' } }
/**
 * The regular size for one row and two columns: 2 * 80 wide, and 40 below a header of 30.
 */
const first = [{ ...shelf, x: 100, y: 100, width: 160, height: 70, rotation: 0 }]

function keepStock(server: TestServer) {
  const { records } = server.as()
  // This location has stock but no place on the plan yet, so the first test can drag it into the
  // free cell.
  records.add('stock_items', { name3: '거즈', location: '하-1', quantity: 7 })
  records.add('floor_plans', { name: '기본 도면', canvas_width: 1200, canvas_height: 800, nodes: first })
}
const { page, server, open, button, dialog, notice, signIn } = await startPage({
  at: '/order',
  records: keepStock,
})

/**
 * Reads the server's records, so the checks do not depend on what the page displays.
 */
const stored = (): DrawingNode[] => server.as().records.first('floor_plans', {})!.nodes
/** Saves a plan as a colleague. */
const saveElsewhere = (nodes: object[]) =>
  server.ask('POST /saveDrawing', { name: '기본 도면', canvasWidth: 1200, canvasHeight: 800, nodes }, 'staff')

const openPlan = () => open('warehouse-plan')
async function closePlan() {
  await page.keyboard.press('Escape')
  // Waits until the toolbar is gone, so a plan that stays open fails here and not in a later step.
  await page.locator('.DrawingToolbar').waitFor({ state: 'detached' })
}
const press = (name: string) => button(name).click()
const middle = async (element: Locator) => {
  const { x, y, width, height } = (await element.boundingBox())!
  return [x + width / 2, y + height / 2] as const
}
async function drag(element: Locator, dx: number, dy: number) {
  const [x, y] = await middle(element)
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Several steps give the page intermediate move events instead of a single jump.
  await page.mouse.move(x + dx, y + dy, { steps: 4 })
  await page.mouse.up()
}
/** Waits until a message has appeared and closed itself. */
async function passMessage(title: string) {
  // The message must be seen first. Waiting only for hidden would succeed at once, before it has
  // opened.
  await dialog(title).waitFor()
  await dialog(title).waitFor({ state: 'hidden' })
}
async function save() {
  await press('저장')
  await passMessage('저장 완료')
}
async function upload() {
  // A screenshot of the page serves as a valid PNG, so no image file is needed.
  const picture = { name: 'plan.png', mimeType: 'image/png', buffer: await page.screenshot() }
  await page.locator('input[type=file]').setInputFiles(picture)
  await passMessage('업로드 완료')
}

test('a plan is drawn with the mouse and saved', async () => {
  await openPlan()
  const header = page.locator('.ShelfElement header')
  await page.getByText('하-1').dragTo(page.locator('[data-cell="0_1"]'))
  await drag(header, 60, 40)
  // Moves the right and bottom sides: 160 + 40 = 200 wide and 70 + 30 = 100 high, while the corner
  // stays at 160, 140.
  await drag(page.locator('.SelectionFrame .handle').last(), 40, 30)
  await press('도형 추가 ▾')
  await press('문 (단문)')
  await drag(page.locator('.SelectionFrame'), 0, 150)

  // Delete in a text field does not delete the selected element.
  await page.getByPlaceholder('위치 검색...').press('Delete')
  expect(await page.locator('.ShapeElement').count()).toBe(1)
  await save()
  // The array must also match in length, so this proves that nothing else was saved.
  expect(stored()).toMatchObject([
    { x: 160, y: 140, width: 200, height: 100, cellMap: { '0_0': '나-1', '0_1': '하-1' } },
    { id: 'generic_1', genericType: 'door', width: 60, height: 60 },
  ])

  await page.locator('.ShapeElement .grip').click()
  await page.keyboard.press('Delete')
  // The background is only removed with its button. Otherwise the plan would still refer to the image.
  await upload()
  await page.locator('img.background').click({ button: 'right', position: { x: 5, y: 5 } })
  expect(await page.getByText('삭제', { exact: true }).count()).toBe(0)
  await press('배경 제거')
  await dialog('배경 제거').getByText('제거', { exact: true }).click()

  await header.click()
  await page.getByText('[하-1] 거즈').waitFor()
  await page.keyboard.press('Delete')
  // Unlike the door above, a shelf is only deleted after a question. Cancelling keeps it for the
  // check below and for the next test.
  await dialog('선반 삭제').getByRole('button', { name: '취소' }).click()
  await save()
  // Only the shelf is left: the door and the background are both gone.
  expect(stored()).toHaveLength(1)
})

test('changes of a colleague are kept; for the same shelf, the user decides', async () => {
  const [mine] = stored() as ShelfNode[]
  const theirs = {
    id: 'generic_9',
    isGeneric: true,
    genericType: 'wall',
    x: 500,
    y: 60,
    width: 150,
    height: 10,
  }
  // The open page still has the plan without this wall, so its next save has to merge.
  await saveElsewhere([mine, theirs])
  await drag(page.locator('.ShelfElement header'), 20, 0)
  await press('저장')
  await dialog('저장 완료').getByText('다른 사용자가').waitFor()
  await press('확인')
  // Different elements were changed, so both edits are stored without a question.
  expect(stored()).toMatchObject([{ x: mine.x + 20 }, { id: 'generic_9' }])

  // Renames the shelf and leaves out the wall. The user's move of the same shelf then makes a
  // conflict.
  await saveElsewhere([{ ...mine, shelfName: 'B' }])
  await drag(page.locator('.ShelfElement header'), 20, 0)
  const question = dialog('다른 사용자가 먼저 저장했습니다')
  await press('저장')
  await question.getByRole('button', { name: '취소' }).click()
  // Cancelling sends nothing: the colleague's name and position are still stored.
  expect(stored()).toMatchObject([{ shelfName: 'B', x: mine.x }])
  // Keeps the colleague's shelf and the wall that the colleague removed.
  await page.locator('.ShapeElement .grip').click()
  await drag(page.locator('.SelectionFrame'), 0, 50)
  await press('저장')
  await question.getByRole('tablist', { name: "선반 'A'" }).getByText('저장된 도면').click()
  // One of two conflicts is decided, which is not enough to save. The wall is still open.
  expect(await question.getByRole('button', { name: '저장', exact: true }).isDisabled()).toBe(true)
  await question.getByRole('tablist', { name: '벽' }).getByText('내 도면').click()
  await question.getByRole('button', { name: '저장', exact: true }).click()
  await dialog('저장 완료').getByText('다른 사용자가').waitFor()
  await press('확인')
  // The shelf is the colleague's, without the user's move. The wall is back with the user's move,
  // 60 + 50 = 110.
  expect(stored()).toMatchObject([
    { shelfName: 'B', x: mine.x },
    { id: 'generic_9', y: 110, width: 150, height: 10 },
  ])
  // No unsaved changes are left.
  await closePlan()
})

test('a plan that could not be read cannot be overwritten', async () => {
  // Only the next request is refused, so the retry further down gets the plan.
  server.next('GET /getDrawing', { refused: 500 })
  await openPlan()
  await page.getByText('도면을 불러오지 못했습니다.').waitFor()
  expect(await button('저장').last().isDisabled()).toBe(true)
  await press('다시 시도')
  await page.locator('.ShelfElement').waitFor()
  // A lost response is not a failure.
  await drag(page.locator('.ShelfElement header'), 20, 0)
  server.next('POST /saveDrawing', { lost: true })
  await save()
})

test('small and thin elements can be dragged', async () => {
  const wall = { isGeneric: true, genericType: 'wall', x: 500, y: 60, width: 150, height: 10, rotation: 0 }
  await closePlan()
  await saveElsewhere([...first, { ...wall, id: 'generic_1' }])
  await openPlan()
  // Zooming out makes the wall, 10 high on the plan, even thinner on the screen.
  for (let step = 0; step < 6; step++) await page.getByTitle('축소').click()
  const parts = ['.ShapeElement .grip', '.ShelfElement header']
  for (const part of parts) {
    await page.locator(part).click()
    await drag(page.locator('.SelectionFrame'), 0, 50)
  }
  await save()
  // Sorted by x, the shelf at 100 comes before the wall at 500, whatever their order in the plan.
  // The drags are vertical and keep it so.
  const [shelf, moved] = [...stored()].sort((one, other) => one.x - other.x)
  // Unchanged sizes show that the drags moved the elements and did not catch a resize handle.
  expect([shelf.width, shelf.height, moved.width, moved.height]).toEqual([160, 70, 150, 10])
  // At this zoom, 50 pixels on the screen are more than 100 units on the plan.
  expect(Math.min(shelf.y - 100, moved.y - 60)).toBeGreaterThan(100)
})

test('an unsaved plan survives an expired session, and its image a save by a colleague', async () => {
  await closePlan()
  await saveElsewhere(first)
  await openPlan()
  await drag(page.locator('.ShelfElement header'), 20, 0)
  // The token refresh is refused too. Otherwise the session could be renewed without a new
  // sign-in.
  for (const path of ['POST /saveDrawing', 'POST /refreshToken']) server.next(path, { refused: 401 })
  await press('저장')
  await dialog('로그인이 필요합니다').getByText('확인').click()
  await signIn()
  await page.waitForURL('**/order')
  await openPlan()
  await notice('저장하지 않은 도면을 불러왔습니다').waitFor()
  await upload()
  // The colleague removes the background after the upload but before the user's save, which still
  // refers to the image.
  await server.ask('POST /deleteDrawingBackground', {}, 'staff')
  await save()
  // The shelf at 100 + 20 shows that the move made before the sign-in was kept.
  expect(stored()).toMatchObject([{ isBackground: true }, { x: 120 }])
  const { background_url } = (await server.ask('GET /getDrawing', {}, 'staff')).body.data
  // The address alone proves little, so the image itself is fetched.
  expect((await fetch(background_url)).status).toBe(200)
})
