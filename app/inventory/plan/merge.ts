import type { DrawingNode, WarehouseDrawing } from '@bridge/server'
import { mergeEdits } from '@/core'
import { isGeneric, isShelf, nextId, writeDrawing } from './drawing'
import { placedLocations } from './elements'

type Parts = Record<string, DrawingNode | string | null>

/** A plan by its elements; one that is missing here but not elsewhere was removed. */
const partsOf = (drawing: WarehouseDrawing, names: Iterable<string>): Parts => ({
  ...Object.fromEntries([...names].map((name) => [name, null])),
  ...Object.fromEntries(drawing.nodes.map((node) => [node.id, node])),
  backgroundUrl: drawing.backgroundUrl,
})

const countPlaces = (nodes: readonly DrawingNode[]) =>
  nodes.reduce((count, node) => count + placedLocations([node]).size, 0)

/**
 * One plan out of two that were drawn at the same time from the same `base`: every element as whoever changed it left it.
 * Null when both changed the same element, or put the same place somewhere: then somebody has to decide.
 */
export function mergeDrawings(
  base: WarehouseDrawing,
  mine: WarehouseDrawing,
  theirs: WarehouseDrawing,
): WarehouseDrawing | null {
  const known = new Set(base.nodes.map(({ id }) => id))
  const taken = new Set(theirs.nodes.map(({ id }) => id))
  const [own, other] = [mine, theirs].map(writeDrawing)
  // Both have counted on from the same number.
  for (const node of own.nodes) {
    if (known.has(node.id) || !taken.has(node.id)) continue
    const kind = isShelf(node) ? 'shelf' : isGeneric(node) ? 'generic' : null
    if (kind) node.id = nextId([...own.nodes, ...other.nodes], kind)
  }
  const names = new Set([base, own, other].flatMap(({ nodes }) => nodes.map(({ id }) => id)))
  const [before, here, there] = [base, own, other].map((drawing) => partsOf(drawing, names))
  const { merged, conflicts } = mergeEdits(before, here, there)
  const order = new Set([...own.nodes, ...other.nodes].map(({ id }) => id))
  const nodes = [...order].map((id) => merged[id] as DrawingNode | null).filter((node) => node !== null)
  const hasDoubles = countPlaces(nodes) > placedLocations(nodes).size
  if (conflicts.length || hasDoubles) return null
  return { ...own, nodes, backgroundUrl: merged.backgroundUrl as string | null }
}
