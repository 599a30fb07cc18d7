import type { DrawingNode, GenericNode, LocationNode, ShelfNode } from '@bridge/server'
import { DEFAULT_COLOUR, HEADER_HEIGHT, isBackground, isLocation, isShelf, nextId } from './drawing'

/** Edits the elements of a plan. The last element is on top. */

export interface Point {
  x: number
  y: number
}

/** All locations on the plan, in shelves and outside. */
export const placedLocations = (nodes: readonly DrawingNode[]): Set<string> =>
  new Set(
    nodes.flatMap((node) =>
      isLocation(node) ? [node.location] : isShelf(node) ? Object.values(node.cellMap) : [],
    ),
  )

/** Adds an element on top. Returns it as read from the plan, so that changes to it are reactive. */
function add<Node extends DrawingNode>(nodes: DrawingNode[], node: Node): Node {
  nodes.push(node)
  return nodes[nodes.length - 1] as Node
}

const frameAround = ({ x, y }: Point, width: number, height: number) => ({
  x: x - width / 2,
  y: y - height / 2,
  width,
  height,
  rotation: 0,
})

export function addShelf(
  nodes: DrawingNode[],
  { name, rows, cols }: { name: string; rows: number; cols: number },
  centre: Point,
): ShelfNode {
  const frame = frameAround(centre, cols * 80, HEADER_HEIGHT + rows * 40)
  const id = nextId(nodes, 'shelf')
  return add(nodes, { id, isShelf: true, shelfName: name, rows, cols, cellMap: {}, ...frame })
}

export function addGenericShape(
  nodes: DrawingNode[],
  { key, width, height }: { key: string; width: number; height: number },
  centre: Point,
  textContent?: string,
): GenericNode {
  const frame = frameAround(centre, width, height)
  const shape = { id: nextId(nodes, 'generic'), isGeneric: true, genericType: key, ...frame } as const
  return add(nodes, {
    ...shape,
    fillColor: DEFAULT_COLOUR,
    ...(textContent !== undefined && { textContent }),
  })
}

/** Adds a location under the pointer. With stock, it needs room for a second line. */
export function addLocationNode(
  nodes: DrawingNode[],
  location: string,
  dropped: Point,
  hasStock: boolean,
): LocationNode {
  const frame = { x: dropped.x - 45, y: dropped.y - 20, width: 100, height: hasStock ? 55 : 45, rotation: 0 }
  return add(nodes, { id: `node_${location}`, location, shapeType: 'roundRect', ...frame })
}

/** An empty `location` empties the cell. */
export function assignLocationToCell(shelf: ShelfNode, cell: string, location: string): void {
  const { [cell]: _, ...others } = shelf.cellMap
  shelf.cellMap = location ? { ...others, [cell]: location } : others
}

export function removeNode(nodes: DrawingNode[], node: DrawingNode): void {
  const index = nodes.indexOf(node)
  if (index >= 0) nodes.splice(index, 1)
}

export function bringToFront(nodes: DrawingNode[], node: DrawingNode): void {
  if (nodes.at(-1) === node || isBackground(node)) return
  removeNode(nodes, node)
  nodes.push(node)
}
