/*
 * Checks the plan's reading and saving, its element and geometry functions, the merge of two
 * edits, the shape paths and the stock tips. The nodes under test come from `readDrawing`, so they
 * carry the same defaults as a stored plan, and many expected numbers below rest on those
 * defaults. Elements added in a test change the node array in place. The merge tests therefore
 * clone their base first, so that each side edits a copy of its own.
 */
import type { DrawingNode, ShelfNode, WarehouseDrawing } from '@bridge/server'
import { expect, test } from 'vitest'
import { compareStockLocations } from '../stock-location'
import { isSameDrawing, readDrawing, UnreadablePlan, writeDrawing } from './drawing'
import {
  addGenericShape,
  addLocationNode,
  addShelf,
  assignLocationToCell,
  bringToFront,
  placedLocations,
} from './elements'
import { cellFontSizes, findCellAt, fromElement, resize, rotate, toPlan, zoomBy } from './geometry'
import { mergeDrawings } from './merge'
import { buildGenericShape, GENERIC_SHAPE_TYPES } from './shapes'
import { stockTip } from './stock-tip'

/**
 * `more` goes beside `nodes` at the top level of the stored data. The empty list means that no
 * locations are known to fill an old shelf with.
 */
const plan = (nodes: unknown[] = [], more: object = {}) => readDrawing({ nodes, ...more }, [])
const saved = (drawing: WarehouseDrawing) => writeDrawing(drawing).nodes
const middle = { x: 400, y: 300 }

test('locations are sorted by row and number', () => {
  // Numbers compare by value and the hyphen doesn't count, so 가9 stands between 가-2 and 가-10. A
  // code without a number follows the numbered Korean ones, and Latin letters come last.
  const codes = ['나-1', '가-10', 'B동', '가9', '가-2', '창고']
  expect(codes.sort(compareStockLocations)).toEqual(['가-2', '가9', '가-10', '나-1', '창고', 'B동'])
})

test('plans of all versions are saved in the current format', () => {
  const frame = { x: 10, y: 20, width: 100, height: 45, rotation: 0 }
  const shelf = {
    id: 'shelf_3',
    isShelf: true,
    shelfName: 'A',
    rows: 1,
    cols: 2,
    cellMap: { '0_1': '창고 2-1-3' },
  }
  // One node of each kind, with details that a round trip must not lose: a circle as the shape of
  // a location, a generic type that the program doesn't know, and the spaces around a text.
  const stored = [
    { id: 'bg_image', isBackground: true, ...frame },
    { id: 'node_A-1-2', location: 'A-1-2', ...frame, shapeType: 'circle' },
    { ...shelf, ...frame },
    { id: 'generic_7', isGeneric: true, genericType: 'later', ...frame, fillColor: '#123456' },
    {
      id: 'generic_8',
      isGeneric: true,
      genericType: 'text',
      ...frame,
      fillColor: '#000000',
      textContent: ' 문 ',
    },
  ]
  const data = { canvas_width: 900, canvas_height: 700, background_url: 'https://storage/plan.png' }
  const whole = {
    name: '기본 도면',
    canvasWidth: 900,
    canvasHeight: 700,
    nodes: stored,
    backgroundUrl: 'https://storage/plan.png',
  }
  expect(writeDrawing(plan(stored, data))).toEqual(whole)
  // The nodes may also arrive as a JSON string and must give the same plan.
  expect(writeDrawing(readDrawing({ ...data, nodes: JSON.stringify(stored) }, []))).toEqual(whole)
  // Missing fields and fractions.
  expect(
    saved(
      plan([
        { location: '가-1', x: 120.6, y: '7.5', rotation: 30.4 },
        { isGeneric: true, genericType: 'text' },
      ]),
    ),
  ).toEqual([
    {
      id: 'node_가-1',
      location: '가-1',
      x: 121,
      y: 8,
      rotation: 30,
      shapeType: 'roundRect',
      width: 100,
      height: 45,
    },
    {
      id: 'generic_1',
      isGeneric: true,
      genericType: 'text',
      x: 0,
      y: 0,
      rotation: 0,
      width: 80,
      height: 60,
      fillColor: '#6b7280',
      textContent: '텍스트',
    },
  ])
  // Without any stored data the result is an empty plan of 1200 by 800, not an error.
  const nothing = { name: '기본 도면', canvasWidth: 1200, canvasHeight: 800, nodes: [], backgroundUrl: null }
  for (const none of [null, undefined, {}, []])
    expect(writeDrawing(readDrawing(none as object, []))).toEqual(nothing)
})

test('a shelf of the first version gets the locations of its zone', () => {
  // This shelf names a zone but has no rows, columns or cell map. Its stored height of 999 must
  // give way to one that fits the rows.
  const old = { id: 'shelf_2', isShelf: true, shelfZone: '가', x: 5, y: 6, height: 999 }
  const read = (locations: string[]) => saved(readDrawing({ nodes: [old] }, locations))[0]
  const shelf = {
    id: 'shelf_2',
    isShelf: true,
    shelfName: '가 선반',
    cols: 1,
    x: 5,
    y: 6,
    rotation: 0,
    width: 150,
  }
  const cellMap = { '0_0': '가-1', '1_0': '가-2' }
  // Only the two locations of zone 가 are taken, one per row in a single column. Each row adds 40
  // to the height: 110 for two, 70 for one. A zone without locations still gets one empty row.
  expect(read(['가-1', '나-1', '가-2'])).toEqual({ ...shelf, rows: 2, cellMap, height: 110 })
  expect(read([])).toEqual({ ...shelf, rows: 1, cellMap: {}, height: 70 })
})

test('an unreadable plan is not treated as empty', () => {
  // In turn: an object, JSON that holds an object, broken JSON and a number. Reading them as an
  // empty plan would let the next save overwrite the real one.
  for (const nodes of [{ a: 1 }, '{"a":1}', '[{', 7])
    expect(() => readDrawing({ nodes }, [])).toThrow(UnreadablePlan)
})

test('new elements get the next number, and a cell has one location', () => {
  const { nodes } = plan([
    { id: 'shelf_3', isShelf: true, shelfName: 'A' },
    { id: 'generic_7', isGeneric: true },
  ])
  // The highest number in use is 3, so this becomes shelf_4, although there is only one shelf. The
  // given point is the centre: 400 - 320 / 2 = 240 and 300 - 150 / 2 = 225.
  const shelf = addShelf(nodes, { name: 'B', rows: 3, cols: 4 }, middle)
  expect(shelf).toMatchObject({ id: 'shelf_4', x: 240, y: 225, width: 320, height: 150 })
  // The wall's own size of 150 by 10 is used, centred on the point: 400 - 75 = 325 and 300 - 5 =
  // 295.
  const wall = GENERIC_SHAPE_TYPES.find(({ key }) => key === 'wall')!
  expect(addGenericShape(nodes, wall, middle)).toMatchObject({
    id: 'generic_8',
    x: 325,
    y: 295,
    fillColor: '#6b7280',
  })
  // A location isn't centred exactly: its corner lies 45 to the left of the point and 20 above it.
  const place = addLocationNode(nodes, '가-1', { x: 300, y: 200 }, true)
  expect(place).toMatchObject({ id: 'node_가-1', x: 255, y: 180, width: 100, height: 55 })
  assignLocationToCell(shelf, '1_2', '나-1')
  // The second location replaces the first in the same cell, so 나-1 no longer counts as placed
  // below.
  assignLocationToCell(shelf, '1_2', '나-2')
  assignLocationToCell(shelf, '0_0', '나-3')
  expect([...placedLocations(nodes)]).toEqual(['나-2', '나-3', '가-1'])
  // An empty location removes the key from the cell map instead of storing an empty text.
  assignLocationToCell(shelf, '0_0', '')
  expect(shelf.cellMap).toEqual({ '1_2': '나-2' })
  // The front is the end of the array; the other nodes keep their order.
  bringToFront(nodes, shelf)
  expect(nodes.map(({ id }) => id)).toEqual(['shelf_3', 'generic_7', 'generic_8', 'node_가-1', 'shelf_4'])
})

const shelfAt = (fields: object) =>
  plan([{ id: 'shelf_1', isShelf: true, shelfName: 'A', rows: 2, cols: 3, x: 100, y: 100, ...fields }])
    .nodes[0] as ShelfNode

test('the cell under the pointer is found, also on a rotated shelf', () => {
  // The two shelves overlap, and `above` comes later in the array. At x 185 both are hit, and the
  // later one must win.
  const [below, above] = [shelfAt({}), shelfAt({ x: 180, id: 'shelf_2' })]
  const at = (x: number, y: number, nodes: DrawingNode[] = [below, above]) => {
    const cell = findCellAt(nodes, { x, y })
    return cell && [cell.shelf.id, cell.row, cell.col]
  }
  expect(at(170, 175)).toEqual(['shelf_1', 1, 0])
  expect(at(185, 135)).toEqual(['shelf_2', 0, 0])
  // The first point is inside the shelf, but only 10 below its top edge, where there are no cells
  // yet. The others lie just left of the shelf and just below it.
  expect([at(110, 110), at(99, 150), at(110, 211)]).toEqual([null, null, null])
  const turned = shelfAt({ rotation: 90 })
  // Turned by 90 degrees, the offset (170, 75) becomes (-75, 170). Added to the corner at (100,
  // 100), that is (25, 270).
  const { x, y } = fromElement(turned, { x: 170, y: 75 })
  expect([Math.round(x), Math.round(y)]).toEqual([25, 270])
  expect(at(x, y, [turned])).toEqual(['shelf_1', 1, 2])
})

test('font sizes follow the size of a cell', () => {
  expect(cellFontSizes(shelfAt({}))).toEqual({ code: 10, count: 9, plus: 16 })
  // Cells of a third of 120 in width are too small for the count, whose size becomes 0, while the
  // code and the plus sign keep a readable size.
  expect(cellFontSizes(shelfAt({ width: 120, height: 70 }))).toEqual({ code: 8, count: 0, plus: 10 })
})

/**
 * Without stored sizes a shape is 80 by 60 here, even a wall. Each row below holds a name, the
 * node, the handle as -1, 0 or 1 per axis, the movement in plan units, and the expected frame.
 */
const shape = (fields: object) => plan([{ isGeneric: true, genericType: 'wall', ...fields }]).nodes[0]
test.each<[string, DrawingNode, [number, number], [number, number], object]>([
  [
    'location',
    plan([{ location: '가' }]).nodes[0],
    [1, 1],
    [-80, -35],
    { x: 0, y: 0, width: 50, height: 30 },
  ],
  ['shape, from its left side', shape({ x: 50 }), [-1, 0], [500, 99], { x: 100, width: 30, height: 60 }],
  ['shelf', shelfAt({ rows: 3, cols: 4 }), [1, 1], [-220, -100], { width: 160, height: 90 }],
  ['thin wall stays thin', shape({ width: 150, height: 10 }), [1, 0], [50, 0], { width: 200, height: 10 }],
  ['at most 800 pixels on the screen', shape({}), [1, 0], [5000, 0], { width: 400 }],
  ['wider than that before', shape({ width: 900 }), [1, 0], [5000, 0], { width: 900 }],
  ['rotated, other side stays', shape({ rotation: 90 }), [0, -1], [10, 0], { x: 10, y: 0, height: 70 }],
])('elements are resized within limits: %s', (_, node, [x, y], [dx, dy], expected) => {
  const handle = { x, y } as never
  // The zoom of 2 matters only for the upper limit: 800 pixels on the screen are 400 in the plan.
  // Movements aren't divided by it, as the thin wall shows, which grows from 150 to 200 by a
  // movement of 50.
  const frame = resize(node, { ...node }, handle, { x: dx, y: dy }, 2)
  // Adding 0 turns a rounded -0 into 0, which the matcher would otherwise treat as different.
  const rounded = Object.fromEntries(
    Object.entries(frame).map(([name, value]) => [name, Math.round(value) + 0]),
  )
  expect(rounded).toMatchObject(expected)
})

test('an element rotates around its centre and snaps to multiples of 45 degrees', () => {
  const frame = { x: 0, y: 0, width: 100, height: 100, rotation: 0 }
  // The drag starts straight above the centre at (50, 50), so the angle of the pointer seen from
  // there, measured from the top, is the new rotation.
  const turn = (x: number, y: number) => rotate(frame, { x: 50, y: -30 }, { x, y })
  // The pointer is at about 92 degrees, close enough to snap to 90. The stored corner moves from
  // (0, 0) to (100, 0), because the centre has to stay in place.
  expect(turn(130, 53)).toMatchObject({ rotation: 90, x: expect.closeTo(100), y: expect.closeTo(0) })
  expect(turn(48, -30).rotation).toBe(0)
  // 40 to the right and 80 up is 26.57 degrees, too far from 45 or 0 to snap.
  expect(turn(90, -30).rotation).toBeCloseTo(26.57, 1)
})

test('the wheel zooms around the pointer, the buttons around the origin', () => {
  const view = { x: 30, y: -20, zoom: 1 }
  const pointer = { x: 400, y: 300 }
  const closer = zoomBy(view, 1.08, pointer)
  // The pointer was over (400 - 30, 300 + 20) = (370, 320) of the plan and must still be there
  // after zooming.
  expect(toPlan(closer, pointer)).toEqual({ x: expect.closeTo(370), y: expect.closeTo(320) })
  expect(zoomBy(view, 1.2)).toEqual({ x: 30, y: -20, zoom: 1.2 })
  // The zoom stays between 0.2 and 3, however large the factor is.
  expect([zoomBy(view, 100).zoom, zoomBy(view, 0.001).zoom]).toEqual([3, 0.2])
})

test('every shape can be drawn in any size', () => {
  expect(GENERIC_SHAPE_TYPES).toHaveLength(30)
  for (const { key, width, height } of GENERIC_SHAPE_TYPES.filter(({ key }) => key !== 'text')) {
    // The small size shows whether fixed measures, such as corner radii, still give valid paths.
    for (const size of [1, 0.3]) {
      const { pieces, grip } = buildGenericShape(key, width * size, height * size)
      const paths = [grip.d, ...pieces.map(({ d }) => d)]
      // Comparing the key along with the bad paths makes a failure name its shape.
      expect([key, paths.filter((d) => !d.startsWith('M') || /NaN|undefined|e-/.test(d))]).toEqual([key, []])
    }
  }
  const paths = (type: string, w: number, h: number) => buildGenericShape(type, w, h).pieces.map(({ d }) => d)
  expect(paths('later', 20, 10)).toEqual(['M0 0L20 0L20 10L0 10Z'])
  // In a wide box, a hexagon stays regular. The arc of a door follows its height.
  expect(paths('hexagon', 200, 100)[0]).toMatch(/^M100 0L143.3 25L/)
  // The box is only 40 wide, but the arc ends at x 60, because its radius is the height.
  expect(paths('door', 40, 60)[0]).toBe('M0 60L0 0A60 60 0 0 1 60 60')
  // The hatching ends at the pillar's edges.
  const across = paths('pillar', 30, 30)[1]
    .match(/[\d.-]+/g)!
    .map(Number)
  expect([Math.min(...across), Math.max(...across)]).toEqual([0, 30])
})

test('a merge keeps the changes of both users', () => {
  const base = plan([
    { id: 'shelf_1', isShelf: true, shelfName: 'A' },
    { id: 'shelf_2', isShelf: true, shelfName: 'B' },
    { location: '가-1' },
  ])
  const after = (change: (nodes: DrawingNode[]) => void) => {
    const drawing = structuredClone(base)
    change(drawing.nodes)
    return drawing
  }
  // Both sides add a shelf, and both get the id shelf_3. In the merge mine is renumbered to
  // shelf_4, and the removal of 가-1 holds as well.
  const mine = after((nodes) => {
    nodes[0].x = 500
    nodes.pop()
    addShelf(nodes, { name: '내 선반', rows: 1, cols: 1 }, middle)
  })
  const theirs = after((nodes) => {
    nodes[1].x = 700
    addShelf(nodes, { name: '새 선반', rows: 1, cols: 1 }, middle)
  })
  const { drawing: merged } = mergeDrawings(base, mine, theirs)
  expect(merged.nodes.map((node) => [node.id, (node as ShelfNode).shelfName, node.x])).toEqual([
    ['shelf_1', 'A', 500],
    ['shelf_2', 'B', 700],
    ['shelf_4', '내 선반', 360],
    ['shelf_3', '새 선반', 360],
  ])
  // If only the others changed something, the merge is exactly their plan.
  expect(isSameDrawing(mergeDrawings(base, base, theirs).drawing, theirs)).toBe(true)

  // Each element that both changed needs one decision. All other changes are kept.
  const both = after((nodes) => {
    nodes[0].x = 9
    addShelf(nodes, { name: '새 선반', rows: 1, cols: 1 }, middle)
    // Removing shelf_2 only after the addition matters: otherwise the new shelf would take over
    // the id shelf_2.
    nodes.splice(1, 1)
  })
  // Ours moves both shelves. The others moved the first too and removed the second, so each of
  // them is a conflict, the second with `removedBy`.
  const ours = after((nodes) => (nodes[0].x = nodes[1].x = 500))
  const { conflicts } = mergeDrawings(base, ours, both)
  expect(conflicts.map(({ name, removedBy }) => [name, removedBy])).toEqual([
    ["선반 'A'", null],
    ["선반 'B'", 'theirs'],
  ])
  const decided = mergeDrawings(
    base,
    ours,
    both,
    new Map([
      [conflicts[0].key, 'theirs'],
      [conflicts[1].key, 'mine'],
    ]),
  )
  expect(decided.conflicts).toEqual([])
  // Theirs wins for shelf_1, so x is 9. Choosing mine for shelf_2 brings it back despite the
  // removal. The location and the new shelf_3 needed no decision.
  expect(decided.drawing.nodes.map(({ id, x }) => [id, x])).toEqual([
    ['shelf_1', 9],
    ['shelf_2', 500],
    ['node_가-1', 0],
    ['shelf_3', 360],
  ])
})

test('a location moved by two users is a conflict and stays only where the chosen user put it', () => {
  const base = plan([{ id: 'shelf_1', isShelf: true, shelfName: 'A' }])
  // The two edits touch different nodes: one adds a node for 나-1, the other puts 나-1 into a cell.
  // Comparing nodes by id alone wouldn't find this conflict.
  const [dropped, filled] = [structuredClone(base), structuredClone(base)]
  addLocationNode(dropped.nodes, '나-1', { x: 1, y: 0 }, false)
  assignLocationToCell(filled.nodes[0] as ShelfNode, '0_0', '나-1')
  const { conflicts } = mergeDrawings(base, dropped, filled)
  expect(conflicts).toMatchObject([{ name: '위치 나-1' }])
  const ends = (['mine', 'theirs'] as const).map((side) => {
    const { drawing, conflicts: open } = mergeDrawings(
      base,
      dropped,
      filled,
      new Map([[conflicts[0].key, side]]),
    )
    return [open.length, drawing.nodes.length, (drawing.nodes[0] as ShelfNode).cellMap]
  })
  // With mine, the separate node stays and the cell is emptied. With theirs, the cell keeps the
  // location and the node is gone.
  expect(ends).toEqual([
    [0, 2, {}],
    [0, 1, { '0_0': '나-1' }],
  ])
})

test('the stock of a shelf is shown with its locations', () => {
  const items = [{ name: '거즈', quantity: 3 }]
  const stock = {
    '가-1': { stockCount: 3, itemCount: 1, items },
    '가-2': { stockCount: 0, itemCount: 0, items: [] },
  }
  // 가-3 has no stock entry and 가-2 has no items, so the totals of the shelf come from 가-1 alone.
  const shelf = shelfAt({ cellMap: { '0_0': '가-1', '0_1': '가-2', '0_2': '가-3' } })
  expect(stockTip(shelf, undefined, stock)).toEqual({
    title: 'A (총 1품목, 3개)',
    items: [{ name: '[가-1] 거즈', quantity: 3 }],
  })
  expect(stockTip(shelf, '0_0', stock)).toEqual({ title: '가-1 (1품목)', items })
  // A cell whose location has no items and a cell without a location both give no tip.
  expect([stockTip(shelf, '0_1', stock), stockTip(shelf, '1_1', stock)]).toEqual([null, null])
})
