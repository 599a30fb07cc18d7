/*
 * Pins down the pure rules behind the viewer: how a file's kind is told from its endings, and the
 * limits of fitting and zooming.
 */
import { expect, test } from 'vitest'
import { attachmentKind, fitScale, nextZoom } from './view'

// A PDF ending in either name or URL wins; otherwise the name decides, and a name without an
// ending counts as an image.
test.each([
  ['처방전.PDF', '/files/1', 'pdf'],
  ['처방전', '/files/1.pdf?token=a', 'pdf'],
  ['처방전.pdf.zip', '/files/1', 'file'],
  ['신분증.JPG', '/files/1', 'image'],
  ['이름만', 'blob:1', 'image'],
  ['계약서.hwp', '/files/1.hwp', 'file'],
])('%s at %s is shown as %s', (name, url, kind) => {
  expect(attachmentKind({ name, url })).toBe(kind)
})

test('an image is scaled to fit the view, also rotated, and never enlarged', () => {
  const view = { width: 500, height: 1000 }
  const picture = { width: 2000, height: 1000 }
  // Turned by 90 degrees the picture is 1000 × 2000, so both sides give 0.5.
  expect([0, 90, 180, 270].map((rotation) => fitScale(view, picture, rotation))).toEqual([
    0.25, 0.5, 0.25, 0.5,
  ])
  expect(fitScale(view, { width: 100, height: 100 })).toBe(1)
  expect(fitScale(view, { width: 0, height: 0 })).toBe(0)
})

test('zoom goes from half to four times the fitted size, or to twice the natural size if that is more', () => {
  const most = (fit: number, even?: boolean) => {
    let zoom = 1
    // Forty steps are more than enough: even the limit of 20 is reached after about 14.
    for (let step = 0; step < 40; step++) zoom = nextZoom(zoom, 1, fit, even)
    return zoom
  }
  expect([most(1), most(0.1), most(0), most(0.1, true)]).toEqual([4, 20, 4, 4])
  // 0.51 × 0.8 would be 0.41, which is raised to the minimum of 0.5.
  expect([nextZoom(1, 1, 1), nextZoom(1, -1, 1), nextZoom(0.51, -1, 1)]).toEqual([1.25, 0.8, 0.5])
  expect([nextZoom(1, 1, 1, true), nextZoom(1, -1, 1, true)]).toEqual([1.25, 0.75])
})
