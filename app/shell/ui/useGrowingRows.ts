import { computed, ref, watch } from 'vue'

const ROWS_AT_ONCE = 60

/** A long list is drawn as far as it has been scrolled. */
export function useGrowingRows<Row>(rows: () => readonly Row[]) {
  const count = ref(ROWS_AT_ONCE)
  // A list that grows while it loads stays where the user has scrolled to.
  watch(rows, (now, before) => now.length < before.length && (count.value = ROWS_AT_ONCE))
  return {
    shown: computed(() => rows().slice(0, count.value)),
    grow(event: Event) {
      const { scrollTop, clientHeight, scrollHeight } = event.target as HTMLElement
      if (scrollTop + 2 * clientHeight > scrollHeight && count.value < rows().length)
        count.value += ROWS_AT_ONCE
    },
  }
}
