import { computed, onScopeDispose, ref, watch } from 'vue'

/** A long list as it is to be drawn: its first rows at once, some more with each frame, so that no key waits for the last. */
export function useInPieces<Item>(items: () => readonly Item[], size = 8) {
  const drawn = ref(0)
  let frame = 0
  function grow() {
    const { length } = items()
    drawn.value = Math.min(length, drawn.value + size)
    if (drawn.value < length) frame = requestAnimationFrame(grow)
  }
  watch(
    () => items().length,
    () => {
      cancelAnimationFrame(frame)
      grow()
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return computed(() => items().slice(0, drawn.value))
}
