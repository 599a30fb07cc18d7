import { onScopeDispose } from 'vue'

/**
 * The page is drawn larger or smaller with the window (root `zoom`). Rectangles and pointer positions then come in
 * window pixels, while `left`, `top` and `width` in a style count in page units. Whoever places something by hand goes
 * through this module.
 */

interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** The zoom for a window: by its outer width against 1920, from 0.7 to 1.2; none (1) in narrow windows. */
export function responsiveZoom(window: { inner: number; outer?: number; available?: number }): number {
  if (window.inner <= 1024) return 1
  const width = window.outer || window.available || 1920
  return Math.min(1.2, Math.max(0.7, width / 1920))
}

export function setDocumentZoom(zoom: number) {
  const style = document.documentElement.style
  if (zoom === 1) {
    style.removeProperty('zoom')
    style.removeProperty('--page-zoom')
  } else {
    style.setProperty('zoom', String(zoom))
    style.setProperty('--page-zoom', String(zoom))
  }
}

/** Fits the page's zoom to the window. */
export function applyResponsiveZoom() {
  setDocumentZoom(
    responsiveZoom({ inner: innerWidth, outer: outerWidth, available: globalThis.screen?.availWidth }),
  )
}

/** Does so now and at every resize, as long as the caller stands. */
export function useResponsiveZoom() {
  // A listener of its own: whoever else listens goes on.
  const fit = () => applyResponsiveZoom()
  addEventListener('resize', fit)
  onScopeDispose(() => removeEventListener('resize', fit))
  fit()
}

export function readDocumentZoom(): number {
  const zoom = parseFloat(document.documentElement.style.getPropertyValue('zoom'))
  return zoom > 0 ? zoom : 1
}

/** Window pixels (of a rectangle or a pointer event) as page units. */
export function toPageUnits(pixels: number): number {
  return pixels / readDocumentZoom()
}

export function viewportSize(): { width: number; height: number } {
  return { width: toPageUnits(innerWidth), height: toPageUnits(innerHeight) }
}

/** Where an element stands in the window, in page units: fit for the style of a `fixed` element. */
export function elementViewportRect(element: Element): Box {
  const zoom = readDocumentZoom()
  const { left, top, width, height } = element.getBoundingClientRect()
  return { left: left / zoom, top: top / zoom, width: width / zoom, height: height / zoom }
}

/** The point of a canvas under the pointer, in the canvas's own pixels. */
export function canvasPointFromEvent(
  canvas: HTMLCanvasElement,
  event: { clientX: number; clientY: number },
): { x: number; y: number } {
  const { left, top, width, height } = canvas.getBoundingClientRect()
  return {
    x: ((event.clientX - left) * canvas.width) / (width || 1),
    y: ((event.clientY - top) * canvas.height) / (height || 1),
  }
}

export type Align = 'start' | 'center' | 'end' | 'fill'

/**
 * Where a popup goes beside its anchor: below it, or above when there is no room below and more above; always inside
 * the window. All in page units.
 */
export function placeBeside(
  anchor: Box,
  popup: { width: number; height: number },
  view: { width: number; height: number },
  align: Align = 'start',
): { left: number; top: number; above: boolean } {
  const gap = 4
  const below = view.height - (anchor.top + anchor.height)
  const above = popup.height > 0 && below < popup.height + gap && anchor.top > below
  const top = above ? anchor.top - popup.height - gap : anchor.top + anchor.height + gap
  const shift =
    align === 'end' ? anchor.width - popup.width : align === 'center' ? (anchor.width - popup.width) / 2 : 0
  const left = Math.max(gap, Math.min(anchor.left + shift, view.width - popup.width - gap))
  return { left, top: above ? Math.max(gap, top) : top, above }
}
