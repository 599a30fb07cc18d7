import { onActivated, onBeforeUnmount, onDeactivated, watch } from 'vue'
import { closeLayer, openLayer, showLayer, type Layer } from '@/core/dialogs/layers'

/** While `active`, Escape leads one step back inside a frame instead of closing it. */
export function useEscape(active: () => boolean, back: () => void) {
  let layer: Layer | undefined
  function end() {
    if (layer) closeLayer(layer)
    layer = undefined
  }
  watch(
    active,
    (isActive) => {
      end()
      if (isActive) layer = openLayer('popup', { escape: back, dismiss: end })
    },
    { immediate: true },
  )
  onDeactivated(() => layer && closeLayer(layer))
  onActivated(() => layer && showLayer(layer))
  onBeforeUnmount(end)
}
