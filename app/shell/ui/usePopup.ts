import { nextTick, onBeforeUnmount, onDeactivated, ref, watch, type CSSProperties, type Ref } from 'vue'
import { closeLayer, openLayer, type Layer } from '@/core/dialogs/layers'
import { elementViewportRect, placeBeside, viewportSize, type Align } from '@/core/page/zoom'

interface PopupOptions {
  open: Ref<boolean>
  anchor: () => Element | null | undefined
  popup: Ref<HTMLElement | null>
  /** Called on Escape, a click outside, a hidden anchor, a page change, and the end of the session. */
  close: () => void
  align?: () => Align
}

/**
 * Keeps a popup beside its anchor, above all open layers, and closes it when the user turns elsewhere. Teleport the
 * popup to the body and give it the returned `style`.
 */
export function usePopup({ open, anchor, popup, close, align }: PopupOptions) {
  const style = ref<CSSProperties>({})
  const above = ref(false)
  let layer: Layer | undefined
  let visibility: IntersectionObserver | undefined

  function place() {
    const element = anchor()
    if (!element || !popup.value) return
    const side = align?.() ?? 'start'
    const box = elementViewportRect(element)
    // The size without the scale of an entry animation.
    const size = { width: popup.value.offsetWidth, height: popup.value.offsetHeight }
    if (side === 'fill') size.width = box.width
    const spot = placeBeside(box, size, viewportSize(), side)
    above.value = spot.above
    style.value = {
      position: 'fixed',
      left: `${spot.left}px`,
      top: `${spot.top}px`,
      width: side === 'fill' ? `${box.width}px` : undefined,
      zIndex: layer?.level,
    }
  }

  function onPress(event: MouseEvent) {
    const target = event.target as Element
    if (popup.value?.contains(target) || anchor()?.contains(target)) return
    // A list or dialog that was opened from this popup is above it; a click there is not "outside".
    const other = target.closest<HTMLElement>('[data-layer]')
    if (other && layer && Number(other.dataset.layer) > layer.order) return
    close()
  }

  function start() {
    layer = openLayer('popup', { escape: close, dismiss: close })
    // Invisible until measured, but focusable.
    style.value = { position: 'fixed', left: '0', top: '0', opacity: 0, zIndex: layer.level }
    document.addEventListener('mousedown', onPress, true)
    document.addEventListener('scroll', place, true)
    addEventListener('resize', place)
    void nextTick(() => {
      if (!layer) return
      popup.value?.setAttribute('data-layer', String(layer.order))
      place()
      const element = anchor()
      if (!element || !globalThis.IntersectionObserver) return
      visibility = new IntersectionObserver(([entry]) => entry.isIntersecting || close())
      visibility.observe(element)
    })
  }

  function stop() {
    if (!layer) return
    closeLayer(layer)
    layer = undefined
    visibility?.disconnect()
    document.removeEventListener('mousedown', onPress, true)
    document.removeEventListener('scroll', place, true)
    removeEventListener('resize', place)
  }

  watch(open, (isOpen) => (isOpen ? start() : stop()), { immediate: true })
  onDeactivated(() => open.value && close())
  onBeforeUnmount(stop)

  return { style, above, place }
}
