// Floor plan of 500 shelves with 12 cells each: time to open it, and per frame while dragging at several page zooms.
// Measures the processor time of the page, which does not depend on other load.
import { withBuiltPage } from './built-page.mjs'

const FRAME_MS = 1000 / 60
const FRAMES = 60

export const benchFloorPlan = () =>
  withBuiltPage('floor-plan-page.ts', async (page) => {
    const session = await page.context().newCDPSession(page)
    await session.send('Performance.enable', { timeDomain: 'threadTicks' })
    const worked = async () => {
      const { metrics } = await session.send('Performance.getMetrics')
      return metrics.find(({ name }) => name === 'TaskDuration').value * 1000
    }
    const time = async (script) => {
      const before = await worked()
      await page.evaluate(script)
      return (await worked()) - before
    }
    const rows = []
    const perFrame = async (name, script) =>
      rows.push({ name: `도면: ${name}, 한 프레임`, took: (await time(script)) / FRAMES, limit: FRAME_MS })
    /** Presses the real mouse button, because the canvas captures the pointer. */
    async function drag(name, target) {
      const { x, y } = await page.locator(target).first().boundingBox()
      await page.mouse.move(x + 8, y + 8)
      await page.mouse.down()
      await page.mouse.move(x + 18, y + 8)
      await perFrame(name, `drag(${FRAMES}, ${x}, ${y})`)
      await page.mouse.up()
    }

    rows.push({ name: '도면 (선반 500개, 칸 6,000개): 열기', took: await time('openPlan()'), limit: 1000 })
    for (const zoom of [0.7, 1, 1.2]) {
      await page.evaluate(`setDocumentZoom(${zoom})`)
      await drag(`선반 옮기기 (화면 배율 ${zoom})`, '.ShelfElement header')
      await drag(`화면 밀기 (화면 배율 ${zoom})`, '.PlanCanvas')
    }
    await perFrame('휠로 확대·축소', `turnWheel(${FRAMES})`)
    for (let press = 0; press < 9; press++) await page.getByTitle('축소').click()
    await drag('선반 옮기기 (전체 보기)', '.ShelfElement header')
    await perFrame('휠로 확대·축소 (전체 보기)', `turnWheel(${FRAMES})`)
    return rows
  })
