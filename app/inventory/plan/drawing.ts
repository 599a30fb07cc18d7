import type {
  BackgroundNode,
  DrawingNode,
  GenericNode,
  LocationNode,
  ShelfNode,
  StoredDrawing,
  WarehouseDrawing,
} from '@bridge/server'

export const isBackground = (node: DrawingNode): node is BackgroundNode => 'isBackground' in node
export const isShelf = (node: DrawingNode): node is ShelfNode => 'isShelf' in node
export const isGeneric = (node: DrawingNode): node is GenericNode => 'isGeneric' in node
export const isLocation = (node: DrawingNode): node is LocationNode => 'location' in node

/** Reads the plans of all earlier versions. Plans are saved in the current format only. */

type Entry = Record<string, unknown>
const isRecord = (value: unknown): value is Entry =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const textOf = (value: unknown, missing = '') => String(value ?? missing)
const numberOf = (value: unknown, missing = 0) =>
  value != null && value !== '' && Number.isFinite(Number(value)) ? Number(value) : missing

export const HEADER_HEIGHT = 30
export const DEFAULT_COLOUR = '#6b7280'
export const EMPTY_DRAWING: WarehouseDrawing = {
  name: '기본 도면',
  canvasWidth: 1200,
  canvasHeight: 800,
  nodes: [],
  backgroundUrl: null,
}

/** A shelf of the first version stands for a zone and has the locations of that zone in one column. */
function zoneShelf({ shelfZone }: Entry, locations: readonly string[]) {
  const places = locations.filter((code) => code.split('-')[0] === shelfZone)
  const rows = Math.max(1, places.length)
  return {
    shelfName: `${textOf(shelfZone)} 선반`.trim(),
    rows,
    cols: 1,
    cellMap: Object.fromEntries(places.map((code, row) => [`${row}_0`, code])),
    height: HEADER_HEIGHT + rows * 40,
  }
}

function restoreElement(entry: Entry, locations: readonly string[]): DrawingNode {
  const place = { x: numberOf(entry.x), y: numberOf(entry.y), rotation: numberOf(entry.rotation) }
  const size = (width: number, height: number) => ({
    width: numberOf(entry.width, width),
    height: numberOf(entry.height, height),
  })
  const id = textOf(entry.id)
  if (entry.isBackground) return { id: 'bg_image', isBackground: true, ...place, ...size(0, 0) }
  if (entry.isShelf) {
    const shelf = { id, isShelf: true, ...place } as const
    if (entry.shelfName == null) return { ...shelf, ...size(150, 0), ...zoneShelf(entry, locations) }
    const [rows, cols] = [entry.rows, entry.cols].map((count) => Math.max(1, Math.trunc(numberOf(count, 1))))
    const cells = isRecord(entry.cellMap) ? Object.entries(entry.cellMap).filter(([, code]) => code) : []
    const cellMap = Object.fromEntries(cells.map(([cell, code]) => [cell, textOf(code)]))
    const shelfName = textOf(entry.shelfName)
    return { ...shelf, shelfName, rows, cols, cellMap, ...size(cols * 80, HEADER_HEIGHT + rows * 40) }
  }
  if (entry.isGeneric) {
    const genericType = textOf(entry.genericType)
    const fillColor = textOf(entry.fillColor, DEFAULT_COLOUR)
    const text = genericType === 'text' && { textContent: textOf(entry.textContent, '텍스트') }
    return { id, isGeneric: true, genericType, ...place, ...size(80, 60), fillColor, ...text }
  }
  const location = textOf(entry.location)
  const shapeType = textOf(entry.shapeType, 'roundRect')
  return { id: `node_${location}`, location, shapeType, ...place, ...size(100, 45) }
}

const NUMBERED = /^(shelf|generic)_(\d+)$/

/** An id for a new shelf or shape, with a higher number than all others. */
export function nextId(nodes: readonly DrawingNode[], kind: 'shelf' | 'generic'): string {
  const numbers = nodes.map(({ id }) => NUMBERED.exec(id)).filter((match) => match?.[1] === kind)
  return `${kind}_${Math.max(0, ...numbers.map((match) => Number(match![2]))) + 1}`
}

/** `locations`: all stock locations, sorted. */
function restoreElements(stored: readonly unknown[], locations: readonly string[]): DrawingNode[] {
  const nodes: DrawingNode[] = []
  const numbered = new Set<string>()
  for (const entry of stored.filter(isRecord)) {
    const node = restoreElement(entry, locations)
    const kind = isShelf(node) ? 'shelf' : isGeneric(node) ? 'generic' : null
    // Merging with a colleague's plan needs unique ids.
    if (kind && (numbered.has(node.id) || NUMBERED.exec(node.id)?.[1] !== kind)) node.id = ''
    if (kind) numbered.add(node.id)
    nodes.push(node)
  }
  for (const node of nodes) if (!node.id) node.id = nextId(nodes, isShelf(node) ? 'shelf' : 'generic')
  return nodes
}

/** The elements in the format for saving, with whole numbers. */
function serializeElements(nodes: readonly DrawingNode[]): DrawingNode[] {
  return nodes.map((node) => {
    const saved = { ...node }
    for (const name of ['x', 'y', 'rotation', 'width', 'height'] as const)
      saved[name] = Math.round(node[name])
    if (isShelf(saved)) saved.cellMap = { ...saved.cellMap }
    return saved
  })
}

/** The stored plan is unreadable. It must not be replaced by an empty one, because the next save would overwrite it. */
export class UnreadablePlan extends Error {}

function parseNodes(nodes: unknown): unknown[] {
  try {
    const list = typeof nodes === 'string' && nodes ? JSON.parse(nodes) : nodes || []
    if (Array.isArray(list)) return list
  } catch {
    // Throws below.
  }
  throw new UnreadablePlan('The elements of the plan are no list')
}

/** The stored plan, or an empty one if the company has none. */
export function readDrawing(
  stored: StoredDrawing | null | undefined,
  locations: readonly string[],
): WarehouseDrawing {
  const nodes = restoreElements(parseNodes(stored?.nodes), locations)
  const backgroundUrl = stored?.background_url || null
  return {
    name: EMPTY_DRAWING.name,
    canvasWidth: numberOf(stored?.canvas_width, EMPTY_DRAWING.canvasWidth),
    canvasHeight: numberOf(stored?.canvas_height, EMPTY_DRAWING.canvasHeight),
    nodes: backgroundUrl ? nodes : nodes.filter((node) => !isBackground(node)),
    backgroundUrl,
  }
}

export const writeDrawing = (drawing: WarehouseDrawing): WarehouseDrawing => ({
  ...drawing,
  nodes: serializeElements(drawing.nodes),
})

/** Ignores the order of fields, because the server may change it. */
export function isSameDrawing(one: WarehouseDrawing, other: WarehouseDrawing): boolean {
  const text = (drawing: WarehouseDrawing) =>
    JSON.stringify(writeDrawing(drawing), (_, value) =>
      isRecord(value)
        ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
        : value,
    )
  return text(one) === text(other)
}
