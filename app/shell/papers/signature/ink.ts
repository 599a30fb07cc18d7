/** RGBA pixels, as in `ImageData`. */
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

/** A larger canvas needs a broader pen. */
export const signaturePenWidth = (surface: number) => Math.max(4, Math.round((surface || 360) / 90))

/** Whether the pixel at this index of `data` is ink. */
type IsInk = (at: number) => boolean

const notWhite =
  ({ data }: Pixels): IsInk =>
  (at) =>
    data[at + 3] > 0 && Math.min(data[at], data[at + 1], data[at + 2]) < 250

/** Makes everything but ink transparent; false if there is no ink. By default all but white is ink. */
export function liftInk(picture: Pixels, isInk = notWhite(picture)): boolean {
  const { data } = picture
  let hasInk = false
  for (let at = 0; at < data.length; at += 4) {
    if (isInk(at)) hasInk = true
    else data.fill(0, at, at + 4)
  }
  return hasInk
}

/** Side length in pixels of the squares whose paper brightness is measured: shadows cover some of them. */
const SQUARE = 128

/** Ink is much darker than the lightest tenth of its square, so that grey paper does not count. */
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

/**
 * Detects ink in an uploaded image: all visible pixels if it has transparent ones, else those darker than the paper.
 */
export function inkIn(picture: Pixels): IsInk {
  const { data } = picture
  const isVisible = (at: number) => data[at + 3] >= 16
  for (let at = 0; at < data.length; at += 4) if (!isVisible(at)) return isVisible
  return darkerThanPaper(picture)
}

/** Bounding box of the ink; null if there is none. */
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

/** The bounding box with a small margin, within the image. */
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
