import { computed, nextTick, onBeforeUnmount, onMounted, reactive, ref, watch, type Ref } from 'vue'
import { afterPaint } from '@/core'
import { elementViewportRect, viewportSize } from '@/core/page/zoom'

const ROWS = 10
/** Blocks drawn before the first measurement. */
const FIRST_BLOCKS = 4

/**
 * Draws a long table in blocks as they become visible; spacers of their height replace the others. `area` contains the
 * table, whose drawn blocks have `data-block`. Either `area` or the page around it scrolls.
 */
export function useRowBlocks(area: Readonly<Ref<HTMLElement | null>>, count: () => number) {
  const first = ref(0)
  const last = ref(FIRST_BLOCKS - 1)
  /** Rows that arrive later start with one block, so that the first ones appear sooner. */
  const maxBlocks = ref(count() ? Infinity : 1)
  watch(count, () => afterPaint().then(() => (maxBlocks.value = Infinity)), { once: true })
  /** Blocks in which text can't be stored. They stay drawn: the text exists only in its field. */
  const kept = reactive(new Set<number>())
  let heights: number[] = []
  let rowHeight = 37

  const rowsIn = (block: number) => Math.min(ROWS, count() - block * ROWS)
  const heightOf = (block: number) => heights[block] ?? rowsIn(block) * rowHeight
  function heightBetween(from: number, to: number): number {
    let sum = 0
    for (let block = from; block < to; block++) sum += heightOf(block)
    return sum
  }

  const drawn = computed(() => {
    const total = Math.ceil(count() / ROWS)
    // A short list must not depend on `maxBlocks`, which would draw it twice.
    const to = total > 1 ? Math.min(last.value + 1, total, maxBlocks.value) : total
    const from = Math.min(first.value, Math.max(0, to - 1))
    const shown = new Set(kept)
    for (let block = from; block < to; block++) shown.add(block)
    let end = 0
    const blocks = [...shown]
      .filter((index) => index < total)
      .sort((one, other) => one - other)
      .map((index) => {
        const above = heightBetween(end, index)
        end = index + 1
        return { index, above, start: index * ROWS, end: end * ROWS }
      })
    return { blocks, below: heightBetween(end, total) }
  })

  function look() {
    const box = area.value
    if (!box) return
    // Few rows are all drawn, and measuring forces a layout of the whole page.
    if (count() <= ROWS * FIRST_BLOCKS) {
      first.value = 0
      last.value = FIRST_BLOCKS - 1
      return
    }
    for (const block of box.querySelectorAll<HTMLElement>('tbody[data-block]')) {
      const index = Number(block.dataset.block)
      if (block.querySelector('input:invalid')) kept.add(index)
      else kept.delete(index)
      if (!block.offsetHeight) continue
      heights[index] = block.offsetHeight
    }
    // The median: one expanded row must not distort the estimate for thousands.
    const each = heights.map((height, block) => height / rowsIn(block)).filter(Boolean)
    if (each.length) rowHeight = each.sort((one, other) => one - other)[Math.floor(each.length / 2)]
    const total = Math.ceil(count() / ROWS)
    // The visible part of the area plus half of it above and below, so that scrolling shows no gaps.
    const place = elementViewportRect(box)
    const window = viewportSize().height
    const above = Math.max(0, -place.top)
    const seen = Math.max(0, Math.min(place.height, window - place.top) - above)
    const top = box.scrollTop + above - seen / 2
    const bottom = top + 2 * seen
    let from = 0
    let end = heightOf(0)
    while (from < total - 1 && end < top) end += heightOf(++from)
    let to = from
    while (to < total - 1 && end < bottom) end += heightOf(++to)
    // Dates and amounts apply when their field is left: blur it before its block is removed.
    const field = document.activeElement as HTMLElement | null
    const block = field?.closest<HTMLElement>('[data-block]')
    const isLeaving = block && (Number(block.dataset.block) < from || Number(block.dataset.block) > to)
    if (isLeaving && box.contains(block)) field?.blur()
    first.value = from
    last.value = Math.max(to, from + FIRST_BLOCKS - 1)
  }

  let isAtTop = true
  function onScroll(event: Event) {
    if (event.target === area.value) isAtTop = false
    look()
  }
  const observer = new ResizeObserver(look)
  const scrolled = { capture: true, passive: true }
  onMounted(() => {
    observer.observe(area.value!)
    document.addEventListener('scroll', onScroll, scrolled)
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    document.removeEventListener('scroll', onScroll, scrolled)
  })

  return {
    drawn,
    look,
    /** The index of the row that contains an element. */
    indexOf(element: Element): number {
      const block = element.closest<HTMLElement>('[data-block]')!
      const rows = [...block.querySelectorAll('[data-row]')]
      return Number(block.dataset.block) * ROWS + rows.indexOf(element.closest('[data-row]')!)
    },
    /** Scrolls until a row is drawn and returns its element. */
    async rowAt(index: number): Promise<Element | undefined> {
      const block = Math.floor(index / ROWS)
      const find = () => area.value?.querySelector(`[data-block="${block}"]`)
      if (!find()) {
        maxBlocks.value = Infinity
        area.value?.scrollTo({ top: heightBetween(0, block), behavior: 'instant' })
        look()
        await nextTick()
      }
      return find()?.querySelectorAll('[data-row]')[index % ROWS]
    },
    toTop() {
      heights = []
      kept.clear()
      first.value = 0
      last.value = Math.min(last.value, FIRST_BLOCKS - 1)
      if (!isAtTop) area.value?.scrollTo({ top: 0, behavior: 'instant' })
      isAtTop = true
    },
  }
}
