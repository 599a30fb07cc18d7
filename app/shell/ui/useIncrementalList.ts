import { computed, onScopeDispose, ref, watch } from 'vue'

/** Lists that are not fully drawn. Each frame extends one, the oldest first. */
const growing = new Set<() => void>()
let frame = 0
function growOldest() {
  frame = 0
  const [oldest] = growing
  oldest?.()
  if (growing.size) frame ||= requestAnimationFrame(growOldest)
}

/** Draws a long list in steps: the first items at once, more with each frame, so that the page stays responsive. */
export function useIncrementalList<Item>(items: () => readonly Item[], size = 8) {
  const drawn = ref(0)
  function grow() {
    const { length } = items()
    drawn.value = Math.min(length, drawn.value + size)
    if (drawn.value === length) return void growing.delete(grow)
    growing.add(grow)
    frame ||= requestAnimationFrame(growOldest)
  }
  watch(() => items().length, grow, { immediate: true, flush: 'sync' })
  onScopeDispose(() => growing.delete(grow))
  return computed(() => items().slice(0, drawn.value))
}
