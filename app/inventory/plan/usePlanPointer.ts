import type { DrawingNode } from '@bridge/server'
import { computed, ref, shallowRef, type Ref } from 'vue'
import { elementViewportRect, toPageUnits } from '@/core/page/zoom'
import { useEscape } from '@/shell/ui'
import { bringToFront, type Point } from './elements'
import { resize, rotate, toPlan, zoomBy, type Frame, type Handle, type View } from './geometry'

/** A press that moves less is a click. */
const CLICK_PX = 3

/** The plan, element or handle being dragged, with its state at the start. */
interface Drag {
  what: 'plan' | 'element' | 'handle' | 'turn'
  node?: DrawingNode
  handle?: Handle
  from?: Frame
  /** The start of the drag in canvas coordinates, and in plan coordinates. */
  canvasStart: Point
  planStart: Point
}

interface Options {
  area: Readonly<Ref<HTMLElement | null>>
  view: Ref<View>
  nodes: () => DrawingNode[]
  selected: Ref<DrawingNode | null>
  /** The element that contains a part of the page. */
  nodeAt: (target: Element) => DrawingNode | undefined
  /** Called when a drag starts. */
  moves: () => void
}

/** Mouse control of the plan: panning, zooming, and moving, resizing and rotating elements. */
export function usePlanPointer({ area, view, nodes, selected, nodeAt, moves }: Options) {
  let drag: Drag | undefined
  let last: Point = { x: 0, y: 0 }
  /** The moving part gets its own layer, so that nothing else is rendered again. */
  const moving = shallowRef<Drag>()
  /** The last press was a drag. */
  let hasMoved = false

  /** The pointer's position in the canvas, in page units. */
  function pointIn({ clientX, clientY }: MouseEvent): Point {
    const { left, top } = elementViewportRect(area.value!)
    return { x: toPageUnits(clientX) - left, y: toPageUnits(clientY) - top }
  }

  function press(event: PointerEvent) {
    hasMoved = false
    // The middle button always moves the plan.
    if (drag || !event.isPrimary || event.button > 1) return
    const target = event.target as Element
    const canvasStart = (last = pointIn(event))
    const base = { canvasStart, planStart: toPlan(view.value, canvasStart) }
    const grip = target.closest<HTMLElement>('[data-handle]')?.dataset.handle
    const node = grip ? selected.value : event.button === 0 && nodeAt(target)
    if (!node) return void (drag = { what: 'plan', ...base })
    const { x, y, width, height, rotation } = node
    const withNode = { ...base, node, from: { x, y, width, height, rotation } }
    if (grip === 'turn') drag = { what: 'turn', ...withNode }
    else if (grip) drag = { what: 'handle', ...withNode, handle: JSON.parse(grip) as Handle }
    else drag = { what: 'element', ...withNode }
  }

  function startDrag(event: PointerEvent) {
    hasMoved = true
    // The canvas captures the pointer, because the element moves in the DOM when it comes to the top.
    area.value!.setPointerCapture(event.pointerId)
    moving.value = drag
    if (drag?.what === 'element') {
      bringToFront(nodes(), drag.node!)
      selected.value = drag.node!
    }
    moves()
  }

  function move(event: PointerEvent) {
    if (!drag) return
    // The button was released outside the canvas.
    if (!event.buttons) return release()
    const now = pointIn(event)
    if (!moving.value) {
      if (Math.hypot(now.x - drag.canvasStart.x, now.y - drag.canvasStart.y) < CLICK_PX) return
      startDrag(event)
    }
    const { what, node, from, planStart, handle } = drag
    const at = toPlan(view.value, now)
    const by = { x: at.x - planStart.x, y: at.y - planStart.y }
    if (what === 'plan') {
      const { x, y, zoom } = view.value
      view.value = { zoom, x: x + now.x - last.x, y: y + now.y - last.y }
    } else if (what === 'element') Object.assign(node!, { x: from!.x + by.x, y: from!.y + by.y })
    else if (what === 'turn') Object.assign(node!, rotate(from!, planStart, at))
    else Object.assign(node!, resize(node!, from!, handle!, by, view.value.zoom))
    last = now
  }

  function release() {
    drag = moving.value = undefined
  }

  /** Escape during a drag restores the element. */
  function cancel() {
    if (drag?.node) Object.assign(drag.node, drag.from)
    release()
  }
  useEscape(() => moving.value !== undefined, cancel)

  const isZooming = ref(false)
  let zoomEnd: ReturnType<typeof setTimeout> | undefined
  function zoomByWheel(event: WheelEvent) {
    if (!event.deltaY) return
    isZooming.value = true
    clearTimeout(zoomEnd)
    zoomEnd = setTimeout(() => (isZooming.value = false), 150)
    view.value = zoomBy(view.value, event.deltaY > 0 ? 1 / 1.08 : 1.08, pointIn(event))
  }

  return {
    pointIn,
    moving: computed(() => moving.value?.what),
    isZooming,
    /** Whether the press that just ended was a click. */
    isClick: () => !hasMoved,
    on: {
      pointerdown: press,
      pointermove: move,
      pointerup: release,
      pointercancel: cancel,
      wheel: (event: WheelEvent) => {
        event.preventDefault()
        zoomByWheel(event)
      },
    },
  }
}
