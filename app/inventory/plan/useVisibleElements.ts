import type { DrawingNode } from '@bridge/server'
import { computed, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { toPlan, type View } from './geometry'

/** The rendered area changes in steps of this size, so that most movements render nothing. */
const STEP = 200
/** Below this zoom, the text of a cell is illegible. */
const LEGIBLE_ZOOM = 0.45

/** Returns the previous array if the items are the same, so that dependent values are not computed again. */
const reuseIfEqual = <Item>(items: Item[], last?: Item[]) =>
  last?.length === items.length && items.every((item, index) => item === last[index]) ? last : items

/** The elements to render: those in the visible area, and those with legible text. */
export function useVisibleElements(
  area: Readonly<Ref<HTMLElement | null>>,
  view: Readonly<Ref<View>>,
  nodes: () => DrawingNode[],
  isZooming: Readonly<Ref<boolean>>,
) {
  const size = ref({ x: 0, y: 0 })
  const observer = new ResizeObserver(() => {
    const { clientWidth, clientHeight } = area.value!
    size.value = { x: clientWidth, y: clientHeight }
  })
  onMounted(() => observer.observe(area.value!))
  onBeforeUnmount(() => observer.disconnect())

  const edges = computed((last?: number[]) => {
    const from = toPlan(view.value, { x: 0, y: 0 })
    const to = toPlan(view.value, size.value)
    const seen = [
      ...[from.x, from.y].map((edge) => (Math.floor(edge / STEP) - 1) * STEP),
      ...[to.x, to.y].map((edge) => (Math.ceil(edge / STEP) + 1) * STEP),
    ]
    // During zooming nothing is removed, because the user may zoom back.
    const wanted =
      last && isZooming.value
        ? seen.map((edge, at) => (at < 2 ? Math.min(edge, last[at]) : Math.max(edge, last[at])))
        : seen
    return reuseIfEqual(wanted, last)
  })
  const drawn = computed((last?: DrawingNode[]) => {
    const [left, top, right, bottom] = edges.value
    const isSeen = ({ x, y, width, height, rotation }: DrawingNode) => {
      // A rotated element can be on any side of its corner.
      const reach = rotation ? width + height : 0
      return x - reach < right && y - reach < bottom && x + width + reach > left && y + height + reach > top
    }
    return reuseIfEqual(nodes().filter(isSeen), last)
  })

  /** Elements with legible text. Below `LEGIBLE_ZOOM` text disappears at once. New text waits until zooming ends. */
  const legible = shallowRef(new Set<DrawingNode>())
  watch(
    [drawn, isZooming, () => view.value.zoom >= LEGIBLE_ZOOM],
    ([elements, isMoving, isNear]) => {
      if (!isNear) legible.value = new Set()
      else if (!isMoving) legible.value = new Set(elements)
    },
    { immediate: true },
  )
  return { drawn, legible }
}
