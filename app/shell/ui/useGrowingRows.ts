import { computed, ref, watch } from 'vue'

const ROWS_AT_ONCE = 40

/** A long list is drawn as far as it has been scrolled; another list begins at its top. */
export function useGrowingRows<Row>(rows: () => readonly Row[]) {
  const count = ref(ROWS_AT_ONCE)
  let area: HTMLElement | undefined
  watch(rows, (now, before) => {
    // A list that grows while it loads stays where the user has scrolled to.
    if (now.length >= before.length && now[0] === before[0]) return
    count.value = ROWS_AT_ONCE
    area?.scrollTo({ top: 0, behavior: 'instant' })
  })
  return {
    shown: computed(() => rows().slice(0, count.value)),
    grow(event: Event) {
      area = event.target as HTMLElement
      const isNearEnd = area.scrollTop + 2 * area.clientHeight > area.scrollHeight
      if (isNearEnd && count.value < rows().length) count.value += ROWS_AT_ONCE
    },
  }
}
