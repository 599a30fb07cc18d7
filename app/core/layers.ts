import { shallowReactive } from 'vue'

/** Stacking levels of everything that lies above the page, from the bottom up. */
export const LEVELS = {
  pageMenu: 20,
  sidebar: 50,
  /** Below the frames: the round buttons in the corner must not lie on a dialog's own. */
  floatingPanel: 90,
  frame: 100,
  header: 9999,
  titleBar: 10000,
  popup: 11000,
  dialog: 99999,
  confirmCard: 100100,
} as const

export interface Layer {
  /** `frame`: a dialog screen. `popup`: a list or calendar beside its field. `message`: a message of `$dialog`. */
  kind: 'frame' | 'popup' | 'message'
  level: number
  /** Escape was pressed while this layer lay on top. */
  escape: () => void
  /** The session has ended: the layer must go, whatever its owner thinks. */
  dismiss: () => void
  /** Takes the keyboard. */
  focus?: () => void
  /** Counts up with every opening, so that a layer which was hidden for a while takes its old place again. */
  order: number
}

const layers = shallowReactive<Layer[]>([])
let opened = 0

/** The stacking level for a new layer: what it asks for, but always above what is open already. */
function levelFor(kind: Layer['kind'], wanted: number | undefined, open: readonly Layer[]): number {
  const base = kind === 'frame' ? LEVELS.frame : kind === 'popup' ? LEVELS.popup : LEVELS.dialog
  return Math.max(wanted ?? base, ...open.map((layer) => layer.level + 1))
}

/** Puts a layer on top of the others; `closeLayer` takes it away. */
export function openLayer(
  kind: Layer['kind'],
  on: Pick<Layer, 'escape' | 'dismiss' | 'focus'>,
  wanted?: number,
): Layer {
  const layer: Layer = { kind, level: levelFor(kind, wanted, layers), order: ++opened, ...on }
  showLayer(layer)
  return layer
}

/** Brings back a layer that was taken away with its kept-alive page. */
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

/** Whether any dialog screen or message is open (a barcode scanner or a page-wide shortcut then keeps quiet). */
export function isCovered(): boolean {
  return layers.some((layer) => layer.kind !== 'popup')
}

/** What is covered cannot be seen, so the keyboard does not go on there but in what covers it. */
export function leaveCoveredPage() {
  layers.findLast((layer) => layer.kind !== 'popup')?.focus?.()
}

/** Closes everything that lies above the page. Called when the session ends or another company is entered. */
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
 * Escape goes to the topmost layer and no further. A field that has a use of its own for the key (ending an inline
 * edit) stops the event before it gets here. While Hangul is being composed the key belongs to the input method.
 */
function onKeydown(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return
  const top = topLayer()
  if (!top || isInOpenSelect(event.target)) return
  event.stopImmediatePropagation()
  top.escape()
}

/** What lay on top when a press began. */
let pressed: Layer | undefined

/**
 * A double click means what it hits first. Its second press is for neither what the first one opened nor what came to
 * light when it closed a dialog: it would undo what was confirmed.
 */
function onClick(event: MouseEvent) {
  if (event.detail <= 1) pressed = topLayer()
  else if (pressed !== topLayer()) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

if (typeof document !== 'undefined') {
  document.addEventListener('keydown', onKeydown)
  document.addEventListener('click', onClick, true)
}
