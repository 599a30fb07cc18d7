// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { closeLayer, dismissAllLayers, isCovered, openLayer, showLayer, topLayer, type Layer } from './layers'

/**
 * Dispatched on the document itself, where importing the layers module has already registered its
 * own listener.
 */
const press = (init: KeyboardEventInit = {}) =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true, ...init }))

/**
 * The callbacks read `layer` only when they run, so it may be declared after them. `dismiss` is
 * the same spy as `escape`; when `dismissAllLayers` has already closed the layer, the second
 * `closeLayer` finds nothing and returns.
 */
function open(kind: Layer['kind'], level?: number) {
  const escape = vi.fn(() => closeLayer(layer))
  const layer = openLayer(kind, { escape, dismiss: escape }, level)
  return { layer, escape }
}

// The list of layers belongs to the module, so a layer left open would cover the page in the next
// test.
afterEach(dismissAllLayers)

test('Escape goes to the layer opened last, whatever its level, and no further', () => {
  const pageListener = vi.fn()
  // Registered on the same target after the module's own listener, so only
  // `stopImmediatePropagation` can keep a key from it.
  document.addEventListener('keydown', pageListener)
  const order = open('frame', 300)
  // A frame starts at 100 but must lie above the order, so it gets max(100, 300 + 1) = 301. The
  // popup's base of 11000 is already higher than 302.
  const picker = open('frame')
  const list = open('popup')
  expect(picker.layer.level).toBeGreaterThan(300)
  expect(list.layer.level).toBeGreaterThan(picker.layer.level)

  press({ isComposing: true })
  expect(list.escape).not.toHaveBeenCalled()
  press()
  press()
  expect([list, picker, order].map(({ escape }) => escape.mock.calls.length)).toEqual([1, 1, 0])
  // This closes the order. The page listener's single call so far came from the press during
  // composition, which the module let pass.
  press()
  expect(pageListener).toHaveBeenCalledTimes(1)
  press()
  expect(pageListener).toHaveBeenCalledTimes(2)
  document.removeEventListener('keydown', pageListener)
})

test('the second click of a double click is ignored if the first one opened or closed a layer', () => {
  const clicked = vi.fn()
  document.body.addEventListener('click', clicked)
  const click = (detail: number) =>
    document.body.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
  const { layer } = open('message')
  click(1)
  click(2)
  closeLayer(layer)
  // The first click saw the message on top, and now nothing is, so this click is stopped. The
  // second click passed because the message was still open.
  click(3)
  expect(clicked).toHaveBeenCalledTimes(2)
  click(1)
  open('frame')
  click(2)
  expect(clicked).toHaveBeenCalledTimes(3)
  document.body.removeEventListener('click', clicked)
})

test('the page does not scroll while a frame is open; a popup alone does not lock it', () => {
  open('popup')
  expect(document.body.style.overflow).toBe('')
  const first = open('frame')
  const second = open('frame')
  // The lock is worked out anew from the layers that remain, so closing the lower frame first must
  // not release the page.
  closeLayer(first.layer)
  expect([document.body.style.overflow, isCovered()]).toEqual(['hidden', true])
  closeLayer(second.layer)
  expect([document.body.style.overflow, isCovered()]).toEqual(['', false])
})

test('a layer that was hidden with its page returns to its old position', () => {
  const order = open('frame')
  const question = open('message')
  closeLayer(question.layer)
  closeLayer(order.layer)
  // Shown in reverse on purpose: the order has the smaller opening number, so it is inserted at
  // index 0, below the question.
  showLayer(question.layer)
  showLayer(order.layer)
  expect(topLayer()).toBe(question.layer)
})
