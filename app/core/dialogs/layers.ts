import { shallowReactive } from 'vue'

/** The `z-index` of everything above the page, from bottom to top. */
export const LEVELS = {
  /** Below frames: the round corner buttons must not cover a dialog's buttons. */
  floatingPanel: 90,
  frame: 100,
  header: 9999,
  titleBar: 10000,
  popup: 11000,
  dialog: 99999,
  confirmCard: 100100,
  waitingNotice: 999999998,
} as const

export interface Layer {
  /** `frame`: a dialog screen. `popup`: a list or calendar beside its field. `message`: a message of `$dialog`. */
  kind: 'frame' | 'popup' | 'message'
  level: number
  /** Called when Escape is pressed and this layer is on top. */
  escape: () => void
  /** Closes the layer without asking, because the session has ended. */
  dismiss: () => void
  /** Moves the keyboard focus into the layer. */
  focus?: () => void
  /** Number of the opening. A layer that was hidden returns to its old position by it. */
  order: number
}

const layers = shallowReactive<Layer[]>([])
let opened = 0

/** The requested level, but always above the open layers. */
function levelFor(kind: Layer['kind'], requested: number | undefined, open: readonly Layer[]): number {
  const base = kind === 'frame' ? LEVELS.frame : kind === 'popup' ? LEVELS.popup : LEVELS.dialog
  return Math.max(requested ?? base, ...open.map((layer) => layer.level + 1))
}

/** Puts a layer on top of the others; `closeLayer` takes it away. */
export function openLayer(
  kind: Layer['kind'],
  on: Pick<Layer, 'escape' | 'dismiss' | 'focus'>,
  requested?: number,
): Layer {
  const layer: Layer = { kind, level: levelFor(kind, requested, layers), order: ++opened, ...on }
  showLayer(layer)
  return layer
}

/** Shows a layer again that was hidden with its kept-alive page. */
export function showLayer(layer: Layer) {
  if (layers.includes(layer)) return
  const place = layers.findIndex((other) => other.order > layer.order)
  layers.splice(place < 0 ? layers.length : place, 0, layer)
  lockPage()
}

export function closeLayer(layer: Layer) {
  const index = layers.indexOf(layer)
  if (index < 0) return
  layers.splice(index, 1)
  lockPage()
}

export function topLayer(): Layer | undefined {
  return layers[layers.length - 1]
}

/** Dialog screens and messages, from bottom to top. */
export const openFrames = (): readonly Layer[] => layers.filter((layer) => layer.kind !== 'popup')

/** A dialog screen or message is open. Page shortcuts are then ignored. */
export function isCovered(): boolean {
  return layers.some((layer) => layer.kind !== 'popup')
}

/** Moves the keyboard focus from the covered page to the top dialog. */
export function leaveCoveredPage() {
  layers.findLast((layer) => layer.kind !== 'popup')?.focus?.()
}

/** Closes everything above the page without asking. Called when the login page opens. */
export function dismissAllLayers() {
  for (const layer of [...layers].reverse()) {
    closeLayer(layer)
    layer.dismiss()
  }
}

/** The page underneath does not scroll while something covers it. */
function lockPage() {
  document.body.style.overflow = isCovered() ? 'hidden' : ''
}

/** The open list of a native select closes by itself; the browser still reports the key. */
const isInOpenSelect = (target: EventTarget | null) =>
  target instanceof Element && CSS.supports('selector(:open)') && target.closest('select:open') !== null

/**
 * Escape goes only to the top layer. A field that uses the key itself, for instance to end an inline edit, stops the
 * event first. During Hangul composition the key belongs to the input method.
 */
function onKeydown(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
  const top = topLayer()
  if (!top || isInOpenSelect(event.target)) return
  event.stopImmediatePropagation()
  top.escape()
}

/** The top layer when the first click of a double click began. */
let topAtFirstClick: Layer | undefined

/**
 * Ignores the second click of a double click if the first one opened or closed a layer. It would hit something that the
 * user did not aim at, and might undo what was just confirmed.
 */
function onClick(event: MouseEvent) {
  if (event.detail <= 1) topAtFirstClick = topLayer()
  else if (topAtFirstClick !== topLayer()) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

if (typeof document !== 'undefined') {
  document.addEventListener('keydown', onKeydown)
  document.addEventListener('click', onClick, true)
}
