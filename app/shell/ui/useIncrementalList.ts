import { computed, onScopeDispose, ref, watch } from 'vue'

/** The lists that are still growing. One of them grows with each frame, the eldest first. */
const growing = new Set<() => void>()
let frame = 0
function growEldest() {
  frame = 0
  const [eldest] = growing
  eldest?.()
  if (growing.size) frame ||= requestAnimationFrame(growEldest)
}

/** A long list as it is to be drawn: its first rows at once, some more with each frame, so that no key waits for the last. */
export function useIncrementalList<Item>(items: () => readonly Item[], size = 8) {
  const drawn = ref(0)
  function grow() {
    const { length } = items()
    drawn.value = Math.min(length, drawn.value + size)
    if (drawn.value === length) return void growing.delete(grow)
    growing.add(grow)
    frame ||= requestAnimationFrame(growEldest)
  }
  watch(() => items().length, grow, { immediate: true, flush: 'sync' })
  onScopeDispose(() => growing.delete(grow))
  return computed(() => items().slice(0, drawn.value))
}
