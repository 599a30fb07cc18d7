/*
 * Merges two edited versions of a plan against the version both started from. Own new elements
 * first get other ids where these clash, then each plan becomes a record of parts by id for a
 * three-way merge. Open questions go through one function, which takes the side chosen for that
 * key or reports a conflict and goes on with the own side. Locations that ended up in two elements
 * are then reduced to one holder, and the background returns to the bottom.
 */
import type { BackgroundNode, DrawingNode, WarehouseDrawing } from '@bridge/server'
import { mergeEdits } from '@/core'
import { isBackground, isGeneric, isLocation, isShelf, nextId, writeDrawing } from './drawing'
import { assignLocationToCell, placedLocations } from './elements'
import { GENERIC_SHAPE_TYPES } from './shapes'

export type Side = 'mine' | 'theirs'
/** An element that two users changed, or a location that both moved. */
export interface PlanConflict {
  /** Depends on both versions, so that later changes are asked about again. */
  key: string
  name: string
  /**
   * The side whose version lacks the element or location, or null if both have one.
   */
  removedBy: Side | null
}

/**
 * Image and frame form one part, so that deciding a conflict takes both from the same side.
 */
interface Background {
  url: string
  node: BackgroundNode | undefined
}
type Part = DrawingNode | Background | null

const BACKGROUND = 'background'

/** The elements by id. Null: not in this plan. */
const partsOf = ({ nodes, backgroundUrl: url }: WarehouseDrawing, names: Iterable<string>) =>
  ({
    ...Object.fromEntries([...names].map((name) => [name, null])),
    ...Object.fromEntries(nodes.filter((node) => !isBackground(node)).map((node) => [node.id, node])),
    [BACKGROUND]: url && { url, node: nodes.find(isBackground) },
  }) as Record<string, Part>

function nameOf(part: Part): string {
  if (!part || !('id' in part)) return '배경 이미지'
  if (isShelf(part)) return `선반 '${part.shelfName}'`
  if (isLocation(part)) return `위치 ${part.location}`
  if (isGeneric(part) && part.genericType === 'text') return `텍스트 '${part.textContent}'`
  const shape = GENERIC_SHAPE_TYPES.find(({ key }) => isGeneric(part) && key === part.genericType)
  // Drops the first word of the label with the space after it, so "A B C" becomes "B C". A single
  // word stays.
  return shape?.label.replace(/^\S+\s+/, '') ?? '도형'
}

const holderOf = (nodes: readonly DrawingNode[], place: string) =>
  nodes.find((node) => placedLocations([node]).has(place))?.id

/** Removes a location from all elements except its holder. */
function removeFromOthers(nodes: DrawingNode[], place: string, holder: string | undefined): DrawingNode[] {
  const others = nodes.filter((node) => node.id !== holder)
  for (const shelf of others.filter(isShelf)) {
    const cell = Object.keys(shelf.cellMap).find((name) => shelf.cellMap[name] === place)
    if (cell) assignLocationToCell(shelf, cell, '')
  }
  // Shelves stay, since only their cell was emptied. A location element is the place itself and
  // goes completely.
  return nodes.filter((node) => node.id === holder || !isLocation(node) || node.location !== place)
}

/**
 * Merges two plans that were edited from the same `base`. `chosen` resolves conflicts by their key. The result can only
 * be used if no `conflicts` remain.
 */
export function mergeDrawings(
  base: WarehouseDrawing,
  mine: WarehouseDrawing,
  theirs: WarehouseDrawing,
  chosen: ReadonlyMap<string, Side> = new Map(),
): { drawing: WarehouseDrawing; conflicts: PlanConflict[] } {
  const known = new Set(base.nodes.map(({ id }) => id))
  const taken = new Set(theirs.nodes.map(({ id }) => id))
  // These are copies with rounded numbers, so the new ids below do not reach the caller's plans.
  const [own, other] = [mine, theirs].map(writeDrawing)
  // New elements of both users can have the same id.
  for (const node of own.nodes) {
    if (known.has(node.id) || !taken.has(node.id)) continue
    // Location elements keep their id. It is made from the location, so equal ids mean the same
    // place.
    const kind = isShelf(node) ? 'shelf' : isGeneric(node) ? 'generic' : null
    // Counts over both plans: if both added shelf_3 and shelf_4, the own ones become shelf_5 and
    // shelf_6.
    if (kind) node.id = nextId([...own.nodes, ...other.nodes], kind)
  }
  const elements = [base, own, other].flatMap(({ nodes }) => nodes.filter((node) => !isBackground(node)))
  // Names from all three plans, so that a removed element is an explicit null in the plan that
  // lacks it.
  const names = new Set(elements.map(({ id }) => id))
  const [before, here, there] = [base, own, other].map((drawing) => partsOf(drawing, names))
  const { merged, conflicts: changedByBoth } = mergeEdits(before, here, there)

  const conflicts: PlanConflict[] = []
  function decide(name: string, ours: unknown, others: unknown): Side {
    const key = JSON.stringify([name, ours, others])
    const side = chosen.get(key)
    if (!side) conflicts.push({ key, name, removedBy: !ours ? 'mine' : !others ? 'theirs' : null })
    return side ?? 'mine'
  }
  for (const id of changedByBoth) {
    const [ours, others] = [here[id], there[id]]
    // Only the other side is written, so this relies on the merge result holding the own version
    // of a conflict.
    if (decide(nameOf(ours ?? others), ours, others) === 'theirs') merged[id] = others
  }

  // Own order first, then the colleague's additions on top: a, b and b, c give a, b, c.
  const order = new Set([...own.nodes, ...other.nodes].map(({ id }) => id))
  let nodes = [...order].flatMap((id) => (merged[id] as DrawingNode | null | undefined) ?? [])
  // Each element can be merged without conflict and a location still be there twice, when each
  // user moved it to a different shelf.
  for (const place of placedLocations(nodes)) {
    if (nodes.filter((node) => placedLocations([node]).has(place)).length < 2) continue
    const [ours, others] = [own, other].map((drawing) => holderOf(drawing.nodes, place))
    const side = decide(`위치 ${place}`, ours, others)
    nodes = removeFromOthers(nodes, place, side === 'mine' ? ours : others)
  }
  const background = merged[BACKGROUND] as Background | null
  // The first element is the lowest, so the background covers nothing.
  if (background?.node) nodes.unshift(background.node)
  return { drawing: { ...own, nodes, backgroundUrl: background?.url ?? null }, conflicts }
}
