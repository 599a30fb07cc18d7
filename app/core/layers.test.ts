// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { closeLayer, dismissAllLayers, isCovered, openLayer, showLayer, topLayer, type Layer } from './layers'

const press = (init: KeyboardEventInit = {}) =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true, ...init }))

/** A layer that closes when it is asked to. */
function open(kind: Layer['kind'], level?: number) {
  // One spy serves both callbacks, so a dismissal counts as a call too. It reads `layer` only when
  // called, after the assignment below.
  const escape = vi.fn(() => closeLayer(layer))
  const layer = openLayer(kind, { escape, dismiss: escape }, level)
  return { layer, escape }
}

// The open layers are module state and would otherwise leak into the next test.
afterEach(dismissAllLayers)

test('Escape goes to the layer opened last, whatever its level, and no further', () => {
  const elsewhere = vi.fn()
  // Added after the listener that the import of `layers` registered on the same node, so it hears
  // only the keys which that one lets pass.
  document.addEventListener('keydown', elsewhere)
  const order = open('frame', 300)
  const picker = open('frame')
  const list = open('popup')
  // The picker asks for no level and gets max(100, 300 + 1) = 301; the list starts from its own
  // base of 11000.
  expect(picker.layer.level).toBeGreaterThan(300)
  expect(list.layer.level).toBeGreaterThan(picker.layer.level)

  press({ isComposing: true })
  expect(list.escape).not.toHaveBeenCalled()
  press()
  press()
  expect([list, picker, order].map(({ escape }) => escape.mock.calls.length)).toEqual([1, 1, 0])
  press()
  // The one call is the press during composition; the three that closed layers were stopped.
  expect(elsewhere).toHaveBeenCalledTimes(1)
  press()
  expect(elsewhere).toHaveBeenCalledTimes(2)
  document.removeEventListener('keydown', elsewhere)
})

test('the second press of a double click hits nothing that the first one brought to light', () => {
  const heard = vi.fn()
  document.body.addEventListener('click', heard)
  const click = (detail: number) =>
    document.body.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
  const { layer } = open('message')
  click(1)
  click(2)
  closeLayer(layer)
  // The message was on top at `click(1)` and nothing is now, so this press is swallowed and the
  // count stays at 2.
  click(3)
  expect(heard).toHaveBeenCalledTimes(2)
  click(1)
  open('frame')
  click(2)
  expect(heard).toHaveBeenCalledTimes(3)
  document.body.removeEventListener('click', heard)
})

test('the page underneath is locked while a frame is open; a list alone does not lock it', () => {
  open('popup')
  expect(document.body.style.overflow).toBe('')
  const first = open('frame')
  const second = open('frame')
  // Closed out of order on purpose: the lock depends on what is still open, not on which frame
  // went.
  closeLayer(first.layer)
  expect([document.body.style.overflow, isCovered()]).toEqual(['hidden', true])
  closeLayer(second.layer)
  expect([document.body.style.overflow, isCovered()]).toEqual(['', false])
})

test('a layer that was away with its page takes its old place again', () => {
  const order = open('frame')
  const question = open('message')
  closeLayer(question.layer)
  closeLayer(order.layer)
  showLayer(question.layer)
  // Shown last but opened first: its lower `order` puts it back beneath the question.
  showLayer(order.layer)
  expect(topLayer()).toBe(question.layer)
})
