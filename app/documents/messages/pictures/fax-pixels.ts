/**
 * Operations on greyscale images: one byte per pixel, row by row. They work on single rows where possible, because
 * allocating memory for a whole page takes longer than the calculation.
 */
export interface Size {
  width: number
  height: number
}

/** In pixels. */
export const FAX_PAGE_SIZE: Size = { width: 1728, height: 2287 }

/** Position and size on the page: as large as possible, at the top, centred. */
export function fitToFaxPage(width: number, height: number, page = FAX_PAGE_SIZE) {
  if (!(width > 0 && height > 0)) return { x: 0, y: 0, width: 0, height: 0 }
  const scale = Math.min(page.width / width, page.height / height)
  // At least one pixel.
  const [across, down] = [width, height].map((side) => Math.max(1, Math.round(side * scale)))
  return { x: Math.round((page.width - across) / 2), y: 0, width: across, height: down }
}

export function writeGreys(rgba: Uint8ClampedArray, greys: Uint8Array, from = 0): void {
  const colours = new Uint32Array(rgba.buffer, rgba.byteOffset, rgba.length / 4)
  for (let at = 0; at < colours.length; at++) {
    const colour = colours[at]
    greys[from + at] =
      (77 * (colour & 255) + 150 * ((colour >> 8) & 255) + 29 * ((colour >> 16) & 255) + 128) >> 8
  }
}

/** Stretches the greys to the full range. `clip` is the share of pixels that may become pure black, and pure white. */
export function stretchHistogram(greys: Uint8Array, clip = 0.005): void {
  const counts = new Uint32Array(256)
  for (const grey of greys) counts[grey]++
  const limit = greys.length * clip
  let [low, high] = [0, 255]
  for (let sum = counts[0]; sum <= limit && low < 255;) sum += counts[++low]
  for (let sum = counts[255]; sum <= limit && high > 0;) sum += counts[--high]
  if (high <= low) return
  const levels = Uint8ClampedArray.from(counts, (_, grey) => ((grey - low) / (high - low)) * 255)
  for (let at = 0; at < greys.length; at++) greys[at] = levels[greys[at]]
}

/**
 * Each new pixel is the mean of the area that it covers, at least one old pixel. `soft` is the width of that area in new
 * pixels.
 */
export function resize(greys: Uint8Array, from: Size, to: Size, soft = 1): Uint8Array {
  const [across, down] = [from.width / to.width, from.height / to.height]
  const width = Math.min(Math.max(1, across * soft), from.width)
  const height = Math.min(Math.max(1, down * soft), from.height)
  const startOf = (at: number, step: number, length: number, end: number) =>
    Math.min(Math.max((at + 0.5) * step - length / 2, 0), end - length)
  const starts = Float64Array.from({ length: to.width }, (_, x) => startOf(x, across, width, from.width))
  const [firsts, lasts] = [Int32Array.from(starts), Int32Array.from(starts, (start) => start + width)]
  const [firstParts, lastParts] = [
    Float32Array.from(starts, (start, x) => start - firsts[x]),
    Float32Array.from(starts, (start, x) => start + width - lasts[x]),
  ]
  const resized = new Uint8Array(to.width * to.height)
  const line = new Float32Array(from.width + 1)
  const upTo = new Float64Array(from.width + 2)
  for (let y = 0, at = 0; y < to.height; y++) {
    const top = startOf(y, down, height, from.height)
    line.fill(0)
    for (let row = Math.floor(top); row < top + height && row < from.height; row++) {
      const share = (Math.min(row + 1, top + height) - Math.max(row, top)) / (height * width)
      addRow(line, greys.subarray(row * from.width, (row + 1) * from.width), share)
    }
    for (let x = 0, sum = 0; x <= from.width; x++) upTo[x + 1] = sum += line[x]
    for (let x = 0; x < to.width; x++) {
      const [first, last] = [firsts[x], lasts[x]]
      resized[at++] = upTo[last] + lastParts[x] * line[last] - upTo[first] - firstParts[x] * line[first] + 0.5
    }
  }
  return resized
}

/** Enlarges an image by repeating rows and columns, so that black and white stay pure. */
export function stretch(pixels: Uint8Array, from: Size, to: Size): Uint8Array {
  const stretched = new Uint8Array(to.width * to.height)
  const columns = Int32Array.from({ length: to.width }, (_, x) => ((x + 0.5) * from.width) / to.width)
  for (let y = 0; y < to.height; y++) {
    const start = Math.floor(((y + 0.5) * from.height) / to.height) * from.width
    const row = stretched.subarray(y * to.width, (y + 1) * to.width)
    for (let x = 0; x < row.length; x++) row[x] = pixels[start + columns[x]]
  }
  return stretched
}

function addRow(line: Float32Array, row: Uint8Array, share: number): void {
  for (let x = 0; x < row.length; x++) line[x] += share * row[x]
}

/**
 * The mean of the square around each pixel, clipped at the edges. The time doesn't depend on the radius. Rows must be
 * requested in order, and each result is overwritten by the next.
 */
export function boxMeans(greys: Uint8Array, { width, height }: Size, radius: number) {
  /** Sums of each column of the square, and their running total. */
  const columns = new Int32Array(width)
  const upTo = new Int32Array(width + 1)
  const means = new Float32Array(width)
  const none = new Uint8Array(width)
  const rowOf = (y: number) => (y < 0 || y >= height ? none : greys.subarray(y * width, (y + 1) * width))
  const move = (entering: Uint8Array, leaving: Uint8Array) => {
    // `| 0` keeps the sums integers, which doubles the speed.
    for (let x = 0, sum = 0; x < width; x++) {
      const column = (columns[x] + entering[x] - leaving[x]) | 0
      columns[x] = column
      sum = (sum + column) | 0
      upTo[x + 1] = sum
    }
  }
  for (let y = 0; y < radius; y++) move(rowOf(y), none)
  return (y: number): Float32Array => {
    move(rowOf(y + radius), rowOf(y - radius - 1))
    const rows = Math.min(y + radius + 1, height) - Math.max(y - radius, 0)
    const share = 1 / (rows * (2 * radius + 1))
    for (let x = radius; x < width - radius; x++) means[x] = (upTo[x + radius + 1] - upTo[x - radius]) * share
    const atEdge = (x: number) => {
      const [from, end] = [Math.max(x - radius, 0), Math.min(x + radius + 1, width)]
      means[x] = (upTo[end] - upTo[from]) / (rows * (end - from))
    }
    for (let x = 0; x < Math.min(radius, width); x++) atEdge(x)
    for (let x = Math.max(width - radius, 0); x < width; x++) atEdge(x)
    return means
  }
}

/** Sharpens, and turns almost white into white and almost black into black. */
export function sharpen(greys: Uint8Array, size: Size): Uint8Array {
  const sharp = new Uint8Array(greys.length)
  const meansOf = boxMeans(greys, size, 2)
  for (let y = 0, at = 0; y < size.height; y++) {
    const means = meansOf(y)
    for (let x = 0; x < size.width; x++, at++) {
      const grey = greys[at] + (greys[at] - means[x]) * 0.6
      sharp[at] = grey >= 215 ? 255 : grey <= 60 ? 0 : grey
    }
  }
  return sharp
}

/** Dithers greys. Pixels that contrast with their surroundings, such as text and lines, stay solid. */
export function ditherAdaptive(greys: Uint8Array, size: Size, contrast = 38, radius = 6): Uint8Array {
  const { width, height } = size
  const dots = new Uint8Array(greys.length)
  const meansOf = boxMeans(greys, size, radius)
  /** Errors that earlier pixels pass on to this row and the next two, with padding at both ends. */
  let [here, next, last] = [0, 1, 2].map(() => new Float32Array(width + 3))
  for (let y = 0, at = 0; y < height; y++) {
    const means = meansOf(y)
    for (let x = 0; x < width; x++, at++) {
      const grey = greys[at]
      const difference = grey - means[x]
      if (difference < -contrast && grey < 160) continue
      if (difference > contrast && grey >= 128) {
        dots[at] = 255
        continue
      }
      const wanted = grey + here[x + 1]
      if (wanted >= 128) dots[at] = 255
      const error = (wanted - dots[at]) / 8
      here[x + 2] += error
      here[x + 3] += error
      next[x] += error
      next[x + 1] += error
      next[x + 2] += error
      last[x + 1] += error
    }
    ;[here, next, last] = [next, last, here.fill(0)]
  }
  return dots
}

const BLOCK = 8

/** Factors that make paper white and remove shadows and folds. Returns one row at a time. */
function brightening(greys: Uint8Array, { width, height }: Size): (y: number) => Float32Array {
  const blocks = { width: Math.ceil(width / BLOCK), height: Math.ceil(height / BLOCK) }
  let paper = new Uint8Array(blocks.width * blocks.height)
  for (let y = 0, at = 0; y < blocks.height; y++) {
    for (let x = 0; x < blocks.width; x++, at++) {
      const [bottom, right] = [Math.min((y + 1) * BLOCK, height), Math.min((x + 1) * BLOCK, width)]
      let sum = 0
      let count = 0
      // Every fourth row is sufficient.
      for (let row = y * BLOCK; row < bottom; row += 4) {
        const start = row * width
        for (let column = x * BLOCK; column < right; column++) sum = (sum + greys[start + column]) | 0
        count += right - x * BLOCK
      }
      paper[at] = sum / count
    }
  }
  // Three boxes are close to a Gaussian blur.
  for (let pass = 0; pass < 3; pass++) {
    const meansOf = boxMeans(paper, blocks, 3)
    const blurred = new Uint8Array(paper.length)
    for (let y = 0; y < blocks.height; y++) blurred.set(meansOf(y), y * blocks.width)
    paper = blurred
  }
  const factors = Float32Array.from(paper, (grey) => 255 / Math.max(grey, 1))
  const line = new Float32Array(blocks.width + 1)
  const row = new Float32Array(blocks.width * BLOCK)
  return (y) => {
    const above = Math.floor(y / BLOCK)
    const below = Math.min(above + 1, blocks.height - 1)
    for (let x = 0; x < blocks.width; x++) {
      const [up, down] = [factors[above * blocks.width + x], factors[below * blocks.width + x]]
      line[x] = up + ((down - up) * (y % BLOCK)) / BLOCK
    }
    line[blocks.width] = line[blocks.width - 1]
    for (let x = 0, at = 0; x < blocks.width; x++) {
      const step = (line[x + 1] - line[x]) / BLOCK
      for (let factor = line[x], part = 0; part < BLOCK; part++, factor += step) row[at++] = factor
    }
    return row
  }
}

/** Turns a photographed or scanned page into black text on white. Overwrites `greys`. */
export function cleanScan(greys: Uint8Array, size: Size): Uint8Array {
  const { width, height } = size
  const even = new Uint8Array(greys.length)
  const factorsOf = brightening(greys, size)
  const rowOf = (pixels: Uint8Array, y: number) => pixels.subarray(y * width, (y + 1) * width)
  for (let y = 0; y < height; y++) brighten(rowOf(greys, y), factorsOf(y), rowOf(even, y))
  const meansOf = boxMeans(even, size, 3)
  for (let y = 0; y < height; y++) blacken(rowOf(greys, y), meansOf(y), rowOf(even, y))
  return greys
}

function brighten(row: Uint8Array, factors: Float32Array, even: Uint8Array): void {
  for (let x = 0; x < row.length; x++) {
    const grey = row[x] * factors[x] + 0.5
    even[x] = grey > 255 ? 255 : grey
  }
}

function blacken(row: Uint8Array, means: Float32Array, even: Uint8Array): void {
  for (let x = 0; x < row.length; x++) {
    const sharp = even[x] + (even[x] - means[x]) * 1.2
    row[x] = sharp > 220 || (sharp >= 185 && row[x] >= 180) ? 255 : 0
  }
}
