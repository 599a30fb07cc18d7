import { onActivated, type Ref } from 'vue'

/** Restores the scroll position of a kept-alive page, which is lost when the page leaves the document. */
export function useKeptScroll(area: Readonly<Ref<HTMLElement | null>>) {
  let top = 0
  let left = 0
  onActivated(() => {
    if (top || left) area.value?.scrollTo({ top, left, behavior: 'instant' })
  })
  return () => {
    if (!area.value) return
    top = area.value.scrollTop
    left = area.value.scrollLeft
  }
}
