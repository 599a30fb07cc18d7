import type { DrawingNode, ShelfNode } from '@bridge/server'
import { HEADER_HEIGHT, isBackground, isLocation, isShelf } from './drawing'
import type { Point } from './elements'

/** Coordinates on the plan, and the frames of resized and rotated elements. */

export type Frame = Pick<DrawingNode, 'x' | 'y' | 'width' | 'height' | 'rotation'>

const rotatePoint = ({ x, y }: Point, degrees: number): Point => {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return { x: x * cos - y * sin, y: x * sin + y * cos }
}

/** From plan coordinates to those of an element: from its upper left corner, before rotation. */
const toElement = ({ x, y, rotation }: Frame, point: Point) =>
  rotatePoint({ x: point.x - x, y: point.y - y }, -rotation)

/** From the coordinates of an element to those of the plan. */
export function fromElement({ x, y, rotation }: Frame, inside: Point): Point {
  const point = rotatePoint(inside, rotation)
  return { x: x + point.x, y: y + point.y }
}

/** Only rotated elements get a transform, because each one slows down rendering. */
export const boxStyle = ({ x, y, width, height, rotation }: Frame, zoom = 1) => ({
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

/** The cell at a point of the plan. Of overlapping shelves, the topmost counts. */
export function findCellAt(nodes: readonly DrawingNode[], point: Point): ShelfCell | null {
  for (const shelf of nodes.filter(isShelf).reverse()) {
    const { x, y } = toElement(shelf, point)
    if (x < 0 || x >= shelf.width || y < 0 || y >= shelf.height) continue
    const { width, height } = cellSize(shelf)
    return y < HEADER_HEIGHT
      ? null
      : { shelf, row: Math.floor((y - HEADER_HEIGHT) / height), col: Math.floor(x / width) }
  }
  return null
}

/** Font sizes in a cell: location, piece count (0 without room for it), and the plus sign of an empty cell. */
export function cellFontSizes(shelf: ShelfNode) {
  const { width, height } = cellSize(shelf)
  const code = Math.max(8, Math.min(11, width / 8, height / 4))
  return {
    code,
    count: height > 24 ? Math.max(7, code - 1) : 0,
    plus: Math.max(10, Math.min(16, height / 2.5)),
  }
}

/** Smaller elements could not be used any more. */
function minSizeOf(node: DrawingNode): { width: number; height: number } {
  if (isShelf(node)) return { width: node.cols * 40, height: HEADER_HEIGHT + node.rows * 20 }
  if (isBackground(node)) return { width: 50, height: 50 }
  return isLocation(node) ? { width: 50, height: 30 } : { width: 30, height: 20 }
}

/** A handle of the frame: -1 is left or top, 0 the middle, 1 right or bottom. */
export interface Handle {
  x: -1 | 0 | 1
  y: -1 | 0 | 1
}

/** Limits for resizing, in screen pixels. */
const MAX_SIZE = { width: 800, height: 600 }
const MIN_SIZE = { width: 10, height: 6 }

/**
 * The frame after a handle was dragged by `pulled`, in plan coordinates. The opposite side stays in place. A side that
 * is not dragged keeps its length, even if it is below the minimum.
 */
export function resize(node: DrawingNode, from: Frame, handle: Handle, pulled: Point, zoom: number): Frame {
  const way = rotatePoint(pulled, -from.rotation)
  const least = minSizeOf(node)
  const side = (name: 'width' | 'height', direction: number, by: number) => {
    if (!direction) return from[name]
    const lower = Math.min(from[name], Math.max(least[name], MIN_SIZE[name] / zoom))
    const upper = Math.max(from[name], MAX_SIZE[name] / zoom)
    return Math.round(Math.min(upper, Math.max(lower, from[name] + direction * by)))
  }
  const width = side('width', handle.x, way.x)
  const height = side('height', handle.y, way.y)
  const corner = fromElement(from, {
    x: handle.x < 0 ? from.width - width : 0,
    y: handle.y < 0 ? from.height - height : 0,
  })
  return { ...corner, width, height, rotation: from.rotation }
}

const SNAP_DEGREES = 5

/** Rotates a frame around its centre by the angle between two pointer positions. Snaps to multiples of 45 degrees. */
export function rotate(from: Frame, taken: Point, at: Point): Frame {
  const middle = fromElement(from, { x: from.width / 2, y: from.height / 2 })
  const angle = (point: Point) => (Math.atan2(point.y - middle.y, point.x - middle.x) * 180) / Math.PI
  const wanted = (((from.rotation + angle(at) - angle(taken)) % 360) + 360) % 360
  const eighth = Math.round(wanted / 45) * 45
  const rotation = (Math.abs(wanted - eighth) <= SNAP_DEGREES ? eighth : wanted) % 360
  const toCorner = rotatePoint({ x: -from.width / 2, y: -from.height / 2 }, rotation)
  return { ...from, x: middle.x + toCorner.x, y: middle.y + toCorner.y, rotation }
}

/** The visible part of the plan: the position of its origin in the canvas, and the scale. */
export interface View {
  x: number
  y: number
  zoom: number
}

export const toPlan = ({ x, y, zoom }: View, point: Point): Point => ({
  x: (point.x - x) / zoom,
  y: (point.y - y) / zoom,
})

/** The point `at` of the canvas stays in place, by default the plan's origin. */
export function zoomBy(view: View, factor: number, at: Point = view): View {
  const zoom = Math.min(3, Math.max(0.2, view.zoom * factor))
  const ratio = zoom / view.zoom
  return { zoom, x: at.x - (at.x - view.x) * ratio, y: at.y - (at.y - view.y) * ratio }
}
