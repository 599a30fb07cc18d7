/*
 * Opens the drawing dialog on a generated plan, with fetch replaced by prepared answers, and lets
 * a driver move the pointer or turn the wheel by one event per painted frame. openPlan must come
 * first, because the other functions send their events to the canvas it creates. Nothing is timed
 * here; the caller measures around each call.
 */
import { createApp, h } from 'vue'
import { globalObjectPlugin } from '../../app/core/page/plugin'
import { setDocumentZoom } from '../../app/core/page/zoom'
import DrawingManagementModal from '../../app/inventory/plan/DrawingManagementModal.vue'
import { installTheme } from '../../app/shell/theme'

/** Page for `floor-plan.mjs`: a plan of 500 shelves with stock in every cell. */
installTheme()
/**
 * Keys are row_column in rows of four: cell 5 becomes '1_1'.
 */
const cells = Array.from({ length: 12 }, (_, cell) => `${Math.floor(cell / 4)}_${cell % 4}`)
/**
 * Shelves stand 25 to a row. A step of 340 for a width of 320 leaves a gap of 20, so they never
 * overlap: index 26 lands at x 360, y 190.
 */
const nodes = Array.from({ length: 500 }, (_, shelf) => ({
  id: `shelf_${shelf + 1}`,
  isShelf: true,
  shelfName: `선반 ${shelf + 1}`,
  rows: 3,
  cols: 4,
  cellMap: Object.fromEntries(cells.map((cell, index) => [cell, `가${shelf}-${index}`])),
  x: 20 + (shelf % 25) * 340,
  y: 20 + Math.floor(shelf / 25) * 170,
  width: 320,
  height: 150,
  rotation: 0,
}))
const places = nodes.flatMap(({ cellMap }) => Object.values(cellMap))
const held = { stockCount: 7, itemCount: 1, items: [{ name: '거즈', quantity: 7 }] }
const answers: Record<string, unknown> = {
  getAllLocations: places,
  getLocationStockCounts: Object.fromEntries(places.map((place) => [place, held])),
  getDrawing: { nodes },
}
// Picks the answer by the last word of the path before the query: '/api/getDrawing?companykey=1'
// gives getDrawing. A request name that is not in the answers still reports success, but without
// data.
window.fetch = async (address) =>
  Response.json({ success: true, data: answers[/\w+(?=\?|$)/.exec(String(address))![0]] })

const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))

async function openPlan() {
  createApp({ render: () => h(DrawingManagementModal, { show: true }) })
    .use(globalObjectPlugin)
    .mount(document.body.appendChild(document.createElement('div')))
  while (!document.querySelector('.ShelfElement')) await painted()
}

async function eachFrame(count: number, eventAt: (frame: number) => Event) {
  for (let frame = 0; frame < count; frame++) {
    document.querySelector('.PlanCanvas')!.dispatchEvent(eventAt(frame))
    await painted()
  }
}

/** Moves the pressed pointer in a circle. */
const drag = (count: number, x: number, y: number) =>
  eachFrame(count, (frame) => {
    // Frame 0 is exactly at x, y, so the drag starts without a jump. The circle has a radius of
    // 150 and closes after about 50 frames. The events carry pointerId 1 and a pressed button, but
    // the press itself must come from the caller.
    const [clientX, clientY] = [x + 150 * Math.sin(frame / 8), y + 150 - 150 * Math.cos(frame / 8)]
    return new PointerEvent('pointermove', { pointerId: 1, buttons: 1, clientX, clientY })
  })
/** Zooms out and in, ten steps each. */
const turnWheel = (count: number) =>
  eachFrame(count, (frame) => {
    const deltaY = Math.floor(frame / 10) % 2 ? -100 : 100
    return new WheelEvent('wheel', { deltaY, clientX: 900, clientY: 600, cancelable: true })
  })

Object.assign(window, { openPlan, drag, turnWheel, setDocumentZoom })
