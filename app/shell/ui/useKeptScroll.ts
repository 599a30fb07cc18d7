import { onActivated, type Ref } from 'vue'

/** A kept-alive page leaves the document, and its scrolled areas would start at the top again; this puts them back. */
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
