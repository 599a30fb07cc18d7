/** What is ink on a signature, worked out on plain pixels (red, green, blue, alpha). */
interface Pixels {
  data: Uint8ClampedArray
  width: number
  height: number
}
interface Area {
  left: number
  top: number
  width: number
  height: number
}

/** Whoever signs on a large surface needs a broader pen. */
export const signaturePenWidth = (surface: number) => Math.max(4, Math.round((surface || 360) / 90))

/** Whether the pixel that begins at this place of the data is ink. */
type IsInk = (at: number) => boolean

const notWhite =
  ({ data }: Pixels): IsInk =>
  (at) =>
    data[at + 3] > 0 && Math.min(data[at], data[at + 1], data[at + 2]) < 250

/** Makes all that is no ink transparent, the white of the surface unless told otherwise; says whether anything is written. */
export function liftInk(picture: Pixels, isInk = notWhite(picture)): boolean {
  const { data } = picture
  let hasInk = false
  for (let at = 0; at < data.length; at += 4) {
    if (isInk(at)) hasInk = true
    else data.fill(0, at, at + 4)
  }
  return hasInk
}

/** The paper is looked at in squares with sides of so many pixels: a shadow falls on some of them. */
const SQUARE = 128

/** Grey paper is no ink either: what counts is how much darker a pixel is than the lightest tenth around it. */
function darkerThanPaper({ data, width }: Pixels): IsInk {
  const light = (at: number) => (299 * data[at] + 587 * data[at + 1] + 114 * data[at + 2]) / 1000
  const columns = Math.ceil(width / SQUARE)
  const squareOf = (at: number) => {
    const row = Math.floor(at / 4 / width)
    return Math.floor(row / SQUARE) * columns + Math.floor((at / 4 - row * width) / SQUARE)
  }
  const squares: Uint32Array[] = []
  for (let at = 0; at < data.length; at += 4)
    (squares[squareOf(at)] ??= new Uint32Array(256))[Math.floor(light(at))]++
  const papers = squares.map((counts) => {
    const tenth = counts.reduce((sum, count) => sum + count) / 10
    let [paper, seen] = [255, counts[255]]
    while (paper > 0 && seen < tenth) seen += counts[--paper]
    return paper
  })
  // No shadow is that dark: such a square is full of ink.
  const darkest = Math.max(...papers) / 2
  const thresholds = papers.map((paper) => Math.max(24, 0.72 * Math.max(paper, darkest)))
  return (at) => light(at) < thresholds[squareOf(at)]
}

/** What is ink in a picture that somebody has taken: on nothing all that is seen, else what is darker than the paper. */
export function inkIn(picture: Pixels): IsInk {
  const { data } = picture
  const isVisible = (at: number) => data[at + 3] >= 16
  for (let at = 0; at < data.length; at += 4) if (!isVisible(at)) return isVisible
  return darkerThanPaper(picture)
}

/** The smallest rectangle around a signature in a picture; null when nothing is written there. */
export function findSignatureInkBounds(picture: Pixels, isInk = inkIn(picture)): Area | null {
  const { width, height } = picture
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!isInk((y * width + x) * 4)) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  }
  return right < 0 ? null : { left, top, width: right - left + 1, height: bottom - top + 1 }
}

/** The signature with a little paper around it, inside the picture. */
export function withMargin(ink: Area, picture: { width: number; height: number }): Area {
  const margin = Math.round(Math.min(ink.width, ink.height) * 0.04) + 2
  const left = Math.max(0, ink.left - margin)
  const top = Math.max(0, ink.top - margin)
  return {
    left,
    top,
    width: Math.min(picture.width - left, ink.width + 2 * margin),
    height: Math.min(picture.height - top, ink.height + 2 * margin),
  }
}
