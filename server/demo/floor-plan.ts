/*
 * Builds the record of one demo floor plan from short tuples. Small helpers turn each tuple into a
 * node with a named position and size: drawn shapes, shelves with a grid of location codes, and
 * single places on the floor. The plan then joins these lists and gives an id to the nodes that
 * have none.
 */
import type { Row } from '../engine'

/** x, y, width, height and degrees. */
type Frame = [x: number, y: number, width: number, height: number, rotation?: number]
const placed = ([x, y, width, height, rotation = 0]: Frame) => ({ x, y, width, height, rotation })

/** A shelf with its locations, row by row. "-" is an empty cell. */
const shelf = (shelfName: string, frame: Frame, ...rows: string[]): Row => {
  // Codes are separated by exactly one space, so a code can't contain a space, and a double space
  // would produce an extra cell with an empty code.
  const cells = rows.map((row) => row.split(' '))
  // Keys are row and column counted from zero. A row "다-3 다-4 -" gives 0_0 and 0_1, and the filter
  // drops 0_2, though the column still counts in the width.
  const filled = cells.flatMap((codes, row) => codes.map((code, col) => [`${row}_${col}`, code]))
  const cellMap = Object.fromEntries(filled.filter(([, code]) => code !== '-'))
  // The number of columns comes from the first row, so all rows of a shelf need the same number of
  // cells; shorter ones are filled up with "-".
  return { isShelf: true, shelfName, rows: rows.length, cols: cells[0].length, cellMap, ...placed(frame) }
}
/** A location on the floor, for bulky goods. */
const place = (location: string, frame: Frame, shapeType = 'roundRect'): Row => ({
  id: `node_${location}`,
  location,
  shapeType,
  ...placed(frame),
})
const shape = (genericType: string, fillColor: string, frame: Frame, textContent?: string): Row => ({
  isGeneric: true,
  genericType,
  fillColor,
  ...(textContent && { textContent }),
  ...placed(frame),
})

const WALL = '#374151'
const BUILDING = '#6b7280'
const FURNITURE = '#9ca3af'
const SIGN = '#0d9488'

/**
 * Doors and the window fill gaps between wall pieces, so they move together: the top wall ends at
 * 40 + 1180 = 1220, where the window starts, and goes on at 1220 + 120 = 1340.
 */
const building = [
  ...[
    [40, 40, 1180, 10],
    [1340, 40, 140, 10],
    [40, 50, 10, 610],
    [1470, 50, 10, 610],
    [40, 660, 620, 10],
    [760, 660, 720, 10],
    [1130, 50, 10, 160],
    [1130, 270, 10, 50],
    [1130, 320, 340, 10],
  ].map((frame) => shape('wall', WALL, frame as Frame)),
  shape('double_door', BUILDING, [660, 615, 100, 50]),
  shape('door', BUILDING, [1140, 210, 60, 60]),
  shape('window', BUILDING, [1220, 37, 120, 16]),
  shape('pillar', BUILDING, [590, 245, 30, 30]),
  shape('pillar', BUILDING, [960, 245, 30, 30]),
]
const furniture = [
  shape('desk', FURNITURE, [1240, 90, 80, 60]),
  shape('desk', FURNITURE, [1360, 90, 80, 60]),
  shape('cabinet', FURNITURE, [1390, 235, 60, 70]),
  shape('workbench', FURNITURE, [860, 560, 150, 60]),
  shape('cart', FURNITURE, [1040, 565, 60, 55]),
  shape('pallet', FURNITURE, [440, 570, 70, 70]),
  shape('pallet', FURNITURE, [530, 570, 70, 70]),
  shape('arrow', SIGN, [700, 590, 80, 20, 270]),
]
const signs = [
  shape('text', BUILDING, [1240, 190, 120, 30], '사무실'),
  shape('text', SIGN, [455, 535, 130, 30], '입고 대기'),
  shape('text', SIGN, [870, 525, 130, 30], '포장 · 출고'),
  shape('text', SIGN, [1240, 345, 130, 30], '대형 기기'),
]
/**
 * The codes are the same strings as in the location column of the goods list, so a code that is
 * renamed here has to be renamed there too.
 */
const stock = [
  shelf('가 · 산소', [80, 75, 250, 140], '가-1 가-2', '가-3 가-4'),
  shelf('나 · 당뇨용품', [360, 75, 320, 140], '나-1 나-2', '나-3 나-4'),
  shelf('마 · 생활 보조기기', [710, 75, 380, 140], '마-1 마-2 마-3', '마-4 마-5 -'),
  shelf('다 · 보행 보조기기', [190, 270, 330, 110, 90], '다-3 다-4 -'),
  shelf('라 · 욕창예방', [270, 310, 300, 120], '라-2 라-3 -'),
  shelf('바 · 위생용품', [640, 310, 300, 120], '바-1 바-2 -'),
  place('다-1', [1160, 400, 130, 80]),
  place('다-2', [1320, 400, 130, 80]),
  place('라-1', [1160, 510, 290, 100]),
]

/** The floor plan of the store: small goods on shelves, bulky ones behind the office. */
export function floorPlan(): Row {
  // The node is spread after the generated id, so an id of its own wins. Shelves become shelf_1,
  // shelf_2 and so on, while places keep the id made from their location.
  const numbered = (nodes: Row[], kind: string) =>
    nodes.map((node, index) => ({ id: `${kind}_${index + 1}`, ...node }))
  const nodes = [...numbered([...building, ...furniture, ...signs], 'generic'), ...numbered(stock, 'shelf')]
  return { name: '기본 도면', canvas_width: 1200, canvas_height: 800, nodes, background: null }
}
