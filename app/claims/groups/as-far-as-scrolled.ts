import { computed, ref } from 'vue'

const AT_ONCE = 24

/** A long list in a small card: what is drawn of it grows while it is scrolled. */
export function asFarAsScrolled<Row>(rows: () => readonly Row[]) {
  const count = ref(AT_ONCE)
  return {
    drawn: computed(() => rows().slice(0, count.value)),
    onScroll({ target }: Event) {
      const { scrollTop, clientHeight, scrollHeight } = target as HTMLElement
      const isNearEnd = scrollTop + 2 * clientHeight > scrollHeight
      if (isNearEnd && count.value < rows().length) count.value += AT_ONCE
    },
  }
}
