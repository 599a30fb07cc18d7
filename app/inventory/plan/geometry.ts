import type { DrawingNode, ShelfNode } from '@bridge/server'
import { HEADER_HEIGHT, isBackground, isLocation, isShelf } from './drawing'
import type { Point } from './elements'

/** Where things are on a plan, and what becomes of a frame that is pulled. */

export type Frame = Pick<DrawingNode, 'x' | 'y' | 'width' | 'height' | 'rotation'>

const turned = ({ x, y }: Point, degrees: number): Point => {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return { x: x * cos - y * sin, y: x * sin + y * cos }
}

/** A point of the plan as the element itself sees it: from its upper left corner, unturned. */
const within = ({ x, y, rotation }: Frame, point: Point) =>
  turned({ x: point.x - x, y: point.y - y }, -rotation)

/** A point of an element on the plan. */
export function onPlan({ x, y, rotation }: Frame, inside: Point): Point {
  const point = turned(inside, rotation)
  return { x: x + point.x, y: y + point.y }
}

/** How the page places an element. Only a turned one has a transform: each costs the browser a piece of every frame. */
export const placeOf = ({ x, y, width, height, rotation }: Frame, zoom = 1) => ({
  left: `${x}px`,
  top: `${y}px`,
  width: `${width * zoom}px`,
  height: `${height * zoom}px`,
  transform: rotation ? `rotate(${rotation}deg)` : undefined,
})

export interface ShelfCell {
  shelf: ShelfNode
  row: number
  col: number
}

export const cellSize = ({ width, height, rows, cols }: ShelfNode) => ({
  width: width / cols,
  height: (height - HEADER_HEIGHT) / rows,
})

/** The cell at a point of the plan, of the uppermost shelf there. */
export function findShelfCellAt(nodes: readonly DrawingNode[], point: Point): ShelfCell | null {
  for (const shelf of nodes.filter(isShelf).reverse()) {
    const { x, y } = within(shelf, point)
    if (x < 0 || x >= shelf.width || y < 0 || y >= shelf.height) continue
    const { width, height } = cellSize(shelf)
    return y < HEADER_HEIGHT
      ? null
      : { shelf, row: Math.floor((y - HEADER_HEIGHT) / height), col: Math.floor(x / width) }
  }
  return null
}

/** The letters of a cell: its place, the pieces below it where there is room, and the mark of an empty one. */
export function cellLetters(shelf: ShelfNode) {
  const { width, height } = cellSize(shelf)
  const code = Math.max(8, Math.min(11, width / 8, height / 4))
  return {
    code,
    count: height > 24 ? Math.max(7, code - 1) : 0,
    plus: Math.max(10, Math.min(16, height / 2.5)),
  }
}

/** Below this an element cannot be used any more. */
function leastSize(node: DrawingNode): { width: number; height: number } {
  if (isShelf(node)) return { width: node.cols * 40, height: HEADER_HEIGHT + node.rows * 20 }
  if (isBackground(node)) return { width: 50, height: 50 }
  return isLocation(node) ? { width: 50, height: 30 } : { width: 30, height: 20 }
}

/** A handle of the frame: -1 is left or top, 1 right or bottom, 0 between them. */
export interface Handle {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
}

/** On the screen a frame is pulled to no more than this. */
const MOST = { width: 800, height: 600 }
const LEAST = { width: 10, height: 6 }

/**
 * The frame of an element of which a handle was moved by `pulled`, on the plan; the side across stays where it is. A side
 * that is not pulled keeps its length, also where it is shorter than it could be made.
 */
export function resized(node: DrawingNode, from: Frame, handle: Handle, pulled: Point, zoom: number): Frame {
  const way = turned(pulled, -from.rotation)
  const least = leastSize(node)
  const side = (name: 'width' | 'height', direction: number, by: number) => {
    if (!direction) return from[name]
    const lower = Math.min(from[name], Math.max(least[name], LEAST[name] / zoom))
    const upper = Math.max(from[name], MOST[name] / zoom)
    return Math.round(Math.min(upper, Math.max(lower, from[name] + direction * by)))
  }
  const width = side('width', handle.x, way.x)
  const height = side('height', handle.y, way.y)
  const corner = onPlan(from, {
    x: handle.x < 0 ? from.width - width : 0,
    y: handle.y < 0 ? from.height - height : 0,
  })
  return { ...corner, width, height, rotation: from.rotation }
}

const SNAP_DEGREES = 5

/** The frame turned about its middle, from where the hand took it to where it is; it stays at every eighth of a turn. */
export function rotated(from: Frame, taken: Point, at: Point): Frame {
  const middle = onPlan(from, { x: from.width / 2, y: from.height / 2 })
  const angle = (point: Point) => (Math.atan2(point.y - middle.y, point.x - middle.x) * 180) / Math.PI
  const wanted = (((from.rotation + angle(at) - angle(taken)) % 360) + 360) % 360
  const eighth = Math.round(wanted / 45) * 45
  const rotation = (Math.abs(wanted - eighth) <= SNAP_DEGREES ? eighth : wanted) % 360
  const toCorner = turned({ x: -from.width / 2, y: -from.height / 2 }, rotation)
  return { ...from, x: middle.x + toCorner.x, y: middle.y + toCorner.y, rotation }
}

/** How much of the plan is seen: where its origin lies in the canvas, and the scale. */
export interface View {
  x: number
  y: number
  zoom: number
}

export const toCanvas = ({ x, y, zoom }: View, point: Point): Point => ({
  x: (point.x - x) / zoom,
  y: (point.y - y) / zoom,
})

/** Another scale; the plan stays where it is at one point of the canvas, its origin when none is given. */
export function zoomed(view: View, factor: number, at: Point = view): View {
  const zoom = Math.min(3, Math.max(0.2, view.zoom * factor))
  const ratio = zoom / view.zoom
  return { zoom, x: at.x - (at.x - view.x) * ratio, y: at.y - (at.y - view.y) * ratio }
}
