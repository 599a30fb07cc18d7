/*
 * Checks the two pure calculations of the zoom module, which need no real window because every
 * size is passed in. The first table covers the limits and fallbacks of the zoom factor, the
 * second where a popup lands beside its field.
 */
import { expect, test } from 'vitest'
import { placeBeside, responsiveZoom, type Align } from './zoom'

// The outer width counts, not the inner: 1344 / 1920 gives 0.7, while 2880 / 1920 would be 1.5 and
// is held at 1.2.
test.each([
  ['narrow windows are not zoomed', { inner: 1024, outer: 1920 }, 1],
  ['a small screen', { inner: 1100, outer: 1344 }, 0.7],
  ['the screen it is drawn for', { inner: 1905, outer: 1920 }, 1],
  ['a large screen', { inner: 2800, outer: 2880 }, 1.2],
  ['no outer width: the screen', { inner: 1500, outer: 0, available: 1536 }, 0.8],
  ['nothing known', { inner: 1500 }, 1],
])('zoom: %s', (_, window, zoom) => expect(responsiveZoom(window)).toBeCloseTo(zoom))

const view = { width: 1000, height: 600 }
const list = { width: 200, height: 260 }
const field = (left: number, top: number) => ({ left, top, width: 100, height: 30 })

// At top 500 only 600 - 530 = 70 remain below, less than 260 + 4, so the list goes to 500 - 260 -
// 4 = 236. At left 950 it is held at 1000 - 200 - 4 = 796.
test.each<[string, ReturnType<typeof field>, Align, { left: number; top: number; above: boolean }]>([
  ['below its field', field(50, 100), 'start', { left: 50, top: 134, above: false }],
  ['above, where there is no room below', field(50, 500), 'start', { left: 50, top: 236, above: true }],
  [
    'below, where there is even less room above',
    field(50, 200),
    'start',
    { left: 50, top: 234, above: false },
  ],
  ['flush right', field(500, 100), 'end', { left: 400, top: 134, above: false }],
  ['centred', field(500, 100), 'center', { left: 450, top: 134, above: false }],
  ['inside the window at the right', field(950, 100), 'start', { left: 796, top: 134, above: false }],
  ['inside the window at the left', field(10, 100), 'end', { left: 4, top: 134, above: false }],
])('a popup is placed %s', (_, anchor, align, spot) =>
  expect(placeBeside(anchor, list, view, align)).toEqual(spot),
)
