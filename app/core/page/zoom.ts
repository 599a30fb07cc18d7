import { onScopeDispose } from 'vue'

/**
 * The root's CSS `zoom` scales the page with the window. Rectangles and pointer positions are in window pixels, but
 * `left`, `top` and `width` in a style are in page units. This module converts between them.
 */

interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** The window's outer width divided by 1920, from 0.7 to 1.2; 1 in narrow windows. */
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

export function applyResponsiveZoom() {
  setDocumentZoom(
    responsiveZoom({ inner: innerWidth, outer: outerWidth, available: globalThis.screen?.availWidth }),
  )
}

/** Adapts the zoom now and at every resize, until the caller's scope ends. */
export function useResponsiveZoom() {
  // A new function for each caller, so that removing one listener keeps the others.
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

/** The element's rectangle in page units, for the style of a `fixed` element. */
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
 * Places a popup below its anchor, or above if there is no room below and more above. It stays inside the window. All
 * in page units.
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
