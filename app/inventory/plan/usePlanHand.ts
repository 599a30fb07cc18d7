import type { DrawingNode } from '@bridge/server'
import { computed, ref, shallowRef, type Ref } from 'vue'
import { elementViewportRect, toPageUnits } from '@/core/page/zoom'
import { useEscape } from '@/shell/ui'
import { raise, type Point } from './elements'
import { resized, rotated, toCanvas, zoomed, type Frame, type Handle, type View } from './geometry'

/** A press that moves less than this is a click. */
const CLICK_PX = 3

/** What the hand holds, with what it was like when it was taken. */
interface Hold {
  what: 'plan' | 'element' | 'handle' | 'turn'
  node?: DrawingNode
  handle?: Handle
  from?: Frame
  /** In the canvas, and on the plan. */
  pressed: Point
  taken: Point
}

interface Options {
  area: Readonly<Ref<HTMLElement | null>>
  view: Ref<View>
  nodes: () => DrawingNode[]
  selected: Ref<DrawingNode | null>
  /** The element to which a part of the page belongs. */
  nodeAt: (target: Element) => DrawingNode | undefined
  /** Something begins to move. */
  moves: () => void
}

/** The hand on the plan: it pans and zooms, moves elements, pulls and turns the frame of the selected one. */
export function usePlanHand({ area, view, nodes, selected, nodeAt, moves }: Options) {
  let hold: Hold | undefined
  let last: Point = { x: 0, y: 0 }
  /** What moves has a layer of its own, so that nothing else is drawn again. */
  const moving = shallowRef<Hold>()
  /** The last press was no click. */
  let hasMoved = false

  /** Where the pointer is in the canvas, in page units. */
  function pointIn({ clientX, clientY }: MouseEvent): Point {
    const { left, top } = elementViewportRect(area.value!)
    return { x: toPageUnits(clientX) - left, y: toPageUnits(clientY) - top }
  }

  function take(event: PointerEvent) {
    hasMoved = false
    // The middle button moves the plan wherever it is pressed.
    if (hold || !event.isPrimary || event.button > 1) return
    const target = event.target as Element
    const pressed = pointIn(event)
    last = pressed
    const base = { pressed, taken: toCanvas(view.value, pressed) }
    const grip = target.closest<HTMLElement>('[data-handle]')?.dataset.handle
    const node = grip ? selected.value : event.button === 0 && nodeAt(target)
    if (!node) return void (hold = { what: 'plan', ...base })
    const { x, y, width, height, rotation } = node
    const held = { ...base, node, from: { x, y, width, height, rotation } }
    if (grip === 'turn') hold = { what: 'turn', ...held }
    else if (grip) hold = { what: 'handle', ...held, handle: JSON.parse(grip) as Handle }
    else hold = { what: 'element', ...held }
  }

  function begin(event: PointerEvent) {
    hasMoved = true
    // The canvas holds the pointer: the element itself changes its place in the page as it comes to the top.
    area.value!.setPointerCapture(event.pointerId)
    moving.value = hold
    if (hold?.what === 'element') {
      raise(nodes(), hold.node!)
      selected.value = hold.node!
    }
    moves()
  }

  function move(event: PointerEvent) {
    if (!hold) return
    // It was let go beside the canvas.
    if (!event.buttons) return release()
    const now = pointIn(event)
    if (!moving.value) {
      if (Math.hypot(now.x - hold.pressed.x, now.y - hold.pressed.y) < CLICK_PX) return
      begin(event)
    }
    const { what, node, from, taken, handle } = hold
    const at = toCanvas(view.value, now)
    const by = { x: at.x - taken.x, y: at.y - taken.y }
    if (what === 'plan') {
      const { x, y, zoom } = view.value
      view.value = { zoom, x: x + now.x - last.x, y: y + now.y - last.y }
    } else if (what === 'element') Object.assign(node!, { x: from!.x + by.x, y: from!.y + by.y })
    else if (what === 'turn') Object.assign(node!, rotated(from!, taken, at))
    else Object.assign(node!, resized(node!, from!, handle!, by, view.value.zoom))
    last = now
  }

  function release() {
    hold = moving.value = undefined
  }

  /** Escape in the middle of a movement puts the element back. */
  function putBack() {
    if (hold?.node) Object.assign(hold.node, hold.from)
    release()
  }
  useEscape(() => moving.value !== undefined, putBack)

  const isZooming = ref(false)
  let still: ReturnType<typeof setTimeout> | undefined
  function zoomByWheel(event: WheelEvent) {
    if (!event.deltaY) return
    isZooming.value = true
    clearTimeout(still)
    still = setTimeout(() => (isZooming.value = false), 150)
    view.value = zoomed(view.value, event.deltaY > 0 ? 1 / 1.08 : 1.08, pointIn(event))
  }

  return {
    pointIn,
    moving: computed(() => moving.value?.what),
    isZooming,
    /** Whether the press that ends now was a click. */
    isClick: () => !hasMoved,
    on: {
      pointerdown: take,
      pointermove: move,
      pointerup: release,
      pointercancel: putBack,
      wheel: (event: WheelEvent) => {
        event.preventDefault()
        zoomByWheel(event)
      },
    },
  }
}
