import type { DrawingNode } from '@bridge/server'
import { computed, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { toCanvas, type View } from './geometry'

/** The plan comes into sight in steps of this size, so that not every movement draws anew. */
const STEP = 200
/** Below this zoom nobody can read the letters of a cell. */
const LEGIBLE_ZOOM = 0.45

/** The value of last time while it holds the same: whoever depends on it is left alone. */
const kept = <Item>(items: Item[], last?: Item[]) =>
  last?.length === items.length && items.every((item, index) => item === last[index]) ? last : items

/** What of the plan is drawn: the elements in sight, and the cells of shelves where they can be read. */
export function useSight(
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
    const from = toCanvas(view.value, { x: 0, y: 0 })
    const to = toCanvas(view.value, size.value)
    const seen = [
      ...[from.x, from.y].map((edge) => (Math.floor(edge / STEP) - 1) * STEP),
      ...[to.x, to.y].map((edge) => (Math.ceil(edge / STEP) + 1) * STEP),
    ]
    // While the wheel turns nothing is taken away: it may turn back.
    const wanted =
      last && isZooming.value
        ? seen.map((edge, at) => (at < 2 ? Math.min(edge, last[at]) : Math.max(edge, last[at])))
        : seen
    return kept(wanted, last)
  })
  const drawn = computed((last?: DrawingNode[]) => {
    const [left, top, right, bottom] = edges.value
    const isSeen = ({ x, y, width, height, rotation }: DrawingNode) => {
      // Turned about its corner it may lie on any side of it.
      const reach = rotation ? width + height : 0
      return x - reach < right && y - reach < bottom && x + width + reach > left && y + height + reach > top
    }
    return kept(nodes().filter(isSeen), last)
  })

  /** The elements with letters that can be read. Letters go at once, and come when the wheel rests. */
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
