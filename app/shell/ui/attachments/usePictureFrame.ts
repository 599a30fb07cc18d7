/*
 * Computes how large an image is drawn and scrolls its view. Loading and resizing feed the fitted
 * scale, which is multiplied by the zoom to give the drawn size. The wheel and dragging then
 * correct the scroll position, converting window pixels to page units because the page itself may
 * be zoomed.
 */
import { computed, nextTick, onBeforeUnmount, reactive, ref, watch, type Ref } from 'vue'
import { toPageUnits } from '@/core/page/zoom'
import { fitScale, nextZoom } from './view'

/** Size, rotation and scroll position of an image that is zoomed by the wheel and moved by dragging. */
export function usePictureFrame(
  view: Readonly<Ref<HTMLElement | null>>,
  stage: Readonly<Ref<HTMLElement | null>>,
  evenZoom: () => boolean | undefined,
) {
  // Relative to the fitted size: 1 fits the view, whatever the picture's natural size.
  const zoom = ref(1)
  const rotation = ref(0)
  /** Natural size of the image; 0 until loaded. */
  const natural = ref({ width: 0, height: 0 })

  const room = reactive({ width: 0, height: 0 })
  const observer = new ResizeObserver(measure)
  // The element can appear or be replaced later, so the observer moves along with it.
  watch(view, (element) => {
    observer.disconnect()
    if (element) observer.observe(element)
  })
  onBeforeUnmount(() => observer.disconnect())
  function measure() {
    if (!view.value) return
    // Leaves 24 pixels free in each direction; a tiny view gives 0 instead of a negative scale.
    room.width = Math.max(0, view.value.clientWidth - 24)
    room.height = Math.max(0, view.value.clientHeight - 24)
  }
  function onLoad(event: Event) {
    const { naturalWidth: width, naturalHeight: height } = event.target as HTMLImageElement
    if (width) natural.value = { width, height }
    measure()
  }

  const fit = computed(() => fitScale(room, natural.value, rotation.value))
  /** Size before rotation; null until loaded. */
  const drawn = computed(() => {
    // A picture of 2000 × 1000 in a room of 476 × 976 has a fit of 0.238, so zoom 2 draws it at
    // 952 × 476.
    const scale = fit.value * zoom.value
    return scale ? { width: natural.value.width * scale, height: natural.value.height * scale } : null
  })

  // Adding 360 keeps a turn to the left positive: 0 - 90 becomes 270.
  const rotate = (degrees: number) => (rotation.value = (rotation.value + degrees + 360) % 360)
  const changeZoom = (direction: number) =>
    (zoom.value = nextZoom(zoom.value, direction, fit.value, evenZoom()))

  /** Zooms around the pointer. */
  async function onWheel(event: WheelEvent) {
    // Must be read before the zoom changes, as it tells which point of the image is under the
    // pointer.
    const box = stage.value?.getBoundingClientRect()
    const before = zoom.value
    changeZoom(-event.deltaY)
    if (!box?.width || !box.height || zoom.value === before) return
    const share = (at: number, start: number, length: number) =>
      Math.min(1, Math.max(0, (at - start) / length))
    const across = share(event.clientX, box.left, box.width)
    const down = share(event.clientY, box.top, box.height)
    // The stage has its new size only after Vue has updated the page.
    await nextTick()
    const now = stage.value?.getBoundingClientRect()
    if (!now || !view.value) return
    // If the point was at 200 and is now at 225, scrolling by 25 brings it back under the pointer.
    view.value.scrollLeft += toPageUnits(now.left + across * now.width - event.clientX)
    view.value.scrollTop += toPageUnits(now.top + down * now.height - event.clientY)
  }

  /** Pointer and scroll position where the drag started. */
  let hold: { x: number; y: number; left: number; top: number } | undefined
  function grab(event: PointerEvent) {
    const { scrollLeft: left, scrollTop: top } = view.value!
    // Keeps the drag going when the pointer leaves the view.
    view.value!.setPointerCapture(event.pointerId)
    hold = { x: event.clientX, y: event.clientY, left, top }
  }
  function drag(event: PointerEvent) {
    if (!hold || !view.value) return
    // Counts from the start of the drag, so rounding of single moves doesn't add up.
    view.value.scrollLeft = hold.left - toPageUnits(event.clientX - hold.x)
    view.value.scrollTop = hold.top - toPageUnits(event.clientY - hold.y)
  }
  const release = () => (hold = undefined)

  return { zoom, rotation, natural, drawn, onLoad, rotate, changeZoom, onWheel, grab, drag, release }
}
