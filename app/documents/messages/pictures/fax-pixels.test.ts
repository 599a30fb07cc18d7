/*
 * Tests the pixel operations behind the fax pictures on small arrays of greys, one byte per pixel,
 * row by row. Placing, resizing, rotating and the PNG encoding are compared with exact values.
 * Dithering and cleaning are judged by shares of pixels, since single dots may differ.
 */
import { inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import {
  boxMeans,
  cleanScan,
  ditherAdaptive,
  fitToFaxPage,
  resize,
  stretch,
  stretchHistogram,
  writeGreys,
} from './fax-pixels'
import { encodeBlackAndWhite } from './png'
import { rotate } from './read-greys'

// The first image is doubled: 2 × 864 = 1728 fills the width. The third already has the full
// height, so only its margin is computed: (1728 − 1000) / 2 = 364. An empty image gets an empty
// place.
test.each([
  [864, 1143, { x: 0, y: 0, width: 1728, height: 2286 }],
  [2000, 1000, { x: 0, y: 0, width: 1728, height: 864 }],
  [1000, 2287, { x: 364, y: 0, width: 1000, height: 2287 }],
  [0, 5, { x: 0, y: 0, width: 0, height: 0 }],
])('an image of %i by %i is placed at the top, centred', (width, height, place) =>
  expect(fitToFaxPage(width, height)).toEqual(place),
)

test('colours are converted to greys', () => {
  // One byte more than the three pixels: writing starts at offset 1, so the first byte must stay
  // 0.
  const greys = new Uint8Array(4)
  writeGreys(Uint8ClampedArray.of(255, 0, 0, 255, 0, 255, 0, 255, 255, 255, 255, 255), greys, 1)
  expect([...greys]).toEqual([0, 77, 149, 255])
})

test('resizing shifts nothing and uses all pixels', () => {
  // Takes the height from the number of greys and scales it like the width.
  const resized = (greys: number[], width: number, to: number, soft?: number) => {
    const height = greys.length / width
    const size = { width: to, height: (height * to) / width }
    return [...resize(Uint8Array.from(greys), { width, height }, size, soft)]
  }
  // Four pixels become one, their mean: (0 + 200 + 100 + 100) / 4 = 100.
  expect(resized([0, 200, 100, 100], 2, 1)).toEqual([100])
  // The new pixels' centres lie at a quarter and three quarters of the old ones, hence 50 and 150
  // between 0 and 200. White must stay exactly 255 below, without rounding losses.
  expect(resized([0, 200, 0, 200], 2, 4).slice(0, 4)).toEqual([0, 50, 150, 200])
  expect(resized(Array(24).fill(255), 6, 3)).toEqual(Array(6).fill(255))
  // At unchanged size, a softness of 3 spreads the 90 over three pixels.
  expect(resized([0, 0, 0, 90, 0, 0, 0], 7, 7, 3)).toEqual([0, 0, 30, 30, 30, 0, 0])
})

test('enlarging black and white creates no greys', () => {
  // The middle of three pixels falls on the border of the two old ones and takes the second.
  const grown = stretch(Uint8Array.of(0, 255, 255, 0), { width: 2, height: 2 }, { width: 3, height: 3 })
  expect([...grown]).toEqual([0, 255, 255, 255, 0, 0, 255, 0, 0])
})

/** An image of two by three pixels in all eight orientations. */
test.each([
  [0, false, 'ab cd ef'],
  [0, true, 'ba dc fe'],
  [180, false, 'fe dc ba'],
  [180, true, 'ef cd ab'],
  [90, true, 'ace bdf'],
  [90, false, 'eca fdb'],
  [270, true, 'fdb eca'],
  [270, false, 'bdf ace'],
])('a photo rotated by %i degrees, mirrored: %s, is set upright', (degrees, isMirrored, expected) => {
  // Each letter is a pixel, so the image has the rows ab, cd and ef. A quarter turn swaps the
  // sides and leaves two rows of three.
  const greys = new TextEncoder().encode('abcdef')
  const { greys: upright, size } = rotate({ greys, size: { width: 2, height: 3 } }, degrees, isMirrored)
  const rows = Array.from({ length: size.height }, (_, y) =>
    new TextDecoder().decode(upright.subarray(y * size.width, (y + 1) * size.width)),
  )
  expect(rows.join(' ')).toBe(expected)
})

// Radius 6 reaches across the whole image from any pixel, so that all means are equal.
test.each([1, 2, 6])('the mean of a square with radius %i is clipped at the edges', (radius) => {
  const size = { width: 7, height: 5 }
  const greys = Uint8Array.from({ length: 35 }, (_, at) => (at * 37) % 256)
  const meansOf = boxMeans(greys, size, radius)
  for (let y = 0; y < size.height; y++) {
    const means = meansOf(y)
    for (let x = 0; x < size.width; x++) {
      // The expected mean is computed the slow way, over the pixels that exist: a corner with
      // radius 1 has only four.
      const square = [...greys].filter(
        (_, at) => Math.abs((at % 7) - x) <= radius && Math.abs(Math.floor(at / 7) - y) <= radius,
      )
      expect(means[x]).toBeCloseTo(square.reduce((sum, grey) => sum + grey) / square.length, 3)
    }
  }
})

test('greys are stretched to the full range, unless all are equal', () => {
  // 125 lies halfway: 25 / 50 × 255 = 127.5, rounded to 128.
  const greys = Uint8Array.of(100, 125, 150)
  stretchHistogram(greys)
  expect([...greys]).toEqual([0, 128, 255])
  // Equal greys have no range to divide by, so they must stay as they are.
  const even = new Uint8Array(9).fill(90)
  stretchHistogram(even)
  expect([...even]).toEqual([...new Uint8Array(9).fill(90)])
})

test('a grey area is dithered to the same brightness, and a line across it stays solid', () => {
  const size = { width: 60, height: 60 }
  const greys = new Uint8Array(3600).fill(170)
  // A dark line, one pixel wide, in column 30.
  for (let y = 0; y < 60; y++) greys[y * 60 + 30] = 70
  const dots = ditherAdaptive(greys, size)
  // Only columns 0 to 19 are counted, at a distance from the line. A grey of 170 should give about
  // 170 / 255, or two thirds, white dots.
  const left = Array.from({ length: 60 }, (_, y) => [...dots.subarray(y * 60, y * 60 + 20)]).flat()
  const white = left.filter(Boolean).length / left.length
  expect(white).toBeGreaterThan(0.55)
  expect(white).toBeLessThan(0.85)
  expect(Array.from({ length: 60 }, (_, y) => dots[y * 60 + 30])).toEqual(Array(60).fill(0))
})

test('cleaning a photographed page keeps the text and removes the shadow', () => {
  const size = { width: 400, height: 200 }
  // Bars four pixels wide, with blank rows between the lines of text.
  const isInk = (x: number, y: number) => x % 40 < 4 && y % 50 > 10
  const greys = Uint8Array.from({ length: 80_000 }, (_, at) => {
    // Paper at the right edge is about 90, hardly lighter than ink at the left edge with 87.5, so
    // the local brightness has to be considered.
    const [x, y] = [at % 400, Math.floor(at / 400)]
    // The paper changes from white to a deep shadow.
    return (250 - x * 0.4) * (isInk(x, y) ? 0.35 : 1)
  })
  const clean = cleanScan(greys, size)
  // Counts ink that was lost as well as paper that turned black.
  const wrong = clean.filter((grey, at) => isInk(at % 400, Math.floor(at / 400)) !== (grey === 0)).length
  expect(wrong / clean.length).toBeLessThan(0.01)
})

test('a black and white PNG has one bit per pixel', async () => {
  const picture = await encodeBlackAndWhite(Uint8Array.of(0, 255, 0, 255, 255, 0), { width: 3, height: 2 })
  const bytes = Buffer.from(await picture.arrayBuffer())
  // The header fields: width 3, height 2, bit depth 1 and colour type 0, greyscale.
  expect(bytes.subarray(16, 26).toString('hex')).toBe('00000003000000020100')
  // The signature takes 8 bytes and the header chunk 25, so the data chunk's length is at 33 and
  // its content, after the chunk's type, at 41.
  const length = bytes.readUInt32BE(33)
  // Each row starts with its filter type 0 and is padded to a whole byte: black, white, black
  // gives the bits 010.
  expect([...inflateSync(bytes.subarray(41, 41 + length))]).toEqual([0, 0b01000000, 0, 0b11000000])
})
