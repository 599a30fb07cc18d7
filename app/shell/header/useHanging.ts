import { onBeforeUnmount, watch, type Ref } from 'vue'
import { closeLayer, openLayer, type Layer } from '@/core/dialogs/layers'

/**
 * What hangs from the header while `open`: Escape and a press anywhere else close it, and the focus goes back to where it
 * was. Presses on `opener` are its own affair.
 */
export function useHanging(
  open: Ref<boolean>,
  parts: { hanging: Ref<HTMLElement | null>; opener: string; close: () => void },
) {
  let layer: Layer | undefined
  let focusBefore: HTMLElement | null = null

  function onPress({ target }: MouseEvent) {
    const at = target as Element
    if (!parts.hanging.value?.contains(at) && !at.closest(parts.opener)) parts.close()
  }

  function start() {
    focusBefore = document.activeElement as HTMLElement | null
    layer = openLayer('popup', { escape: parts.close, dismiss: parts.close })
    document.addEventListener('mousedown', onPress, true)
  }

  function stop() {
    if (!layer) return
    closeLayer(layer)
    layer = undefined
    document.removeEventListener('mousedown', onPress, true)
    const at = document.activeElement
    const lost = !at || at === document.body || parts.hanging.value?.contains(at)
    if (lost && focusBefore?.isConnected) focusBefore.focus({ preventScroll: true })
  }

  watch(open, (isOpen) => (isOpen ? start() : stop()), { immediate: true })
  onBeforeUnmount(stop)
}
