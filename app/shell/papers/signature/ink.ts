/** What is ink on a signature, worked out on plain pixels (red, green, blue, alpha). */
export interface Pixels {
  data: Uint8ClampedArray
  width: number
  height: number
}
export interface Area {
  left: number
  top: number
  width: number
  height: number
}

/** Whoever signs on a large surface needs a broader pen. */
export const signaturePenWidth = (surface: number) => Math.max(4, Math.round((surface || 360) / 90))

/** Makes the white of the surface transparent; says whether anything is written on it. */
export function liftInk({ data }: Pixels): boolean {
  let hasInk = false
  for (let at = 0; at < data.length; at += 4) {
    const isInk = data[at + 3] > 0 && Math.min(data[at], data[at + 1], data[at + 2]) < 250
    if (isInk) hasInk = true
    else data.fill(0, at, at + 4)
  }
  return hasInk
}

/** Grey paper is no ink either: what counts is how much darker a pixel is than the lightest tenth of the picture. */
function darkerThan({ data }: Pixels): (at: number) => boolean {
  const light = (at: number) => (299 * data[at] + 587 * data[at + 1] + 114 * data[at + 2]) / 1000
  const counts = new Uint32Array(256)
  for (let at = 0; at < data.length; at += 4) counts[Math.floor(light(at))]++
  let [paper, seen] = [255, counts[255]]
  while (paper > 0 && seen < data.length / 40) seen += counts[--paper]
  const threshold = Math.max(24, 0.72 * paper)
  return (at) => light(at) < threshold
}

/** The smallest rectangle around a signature in a picture; null when nothing is written there. */
export function findSignatureInkBounds(picture: Pixels): Area | null {
  const { data, width, height } = picture
  const isVisible = (at: number) => data[at + 3] >= 16
  let isTransparent = false
  for (let at = 0; at < data.length && !isTransparent; at += 4) isTransparent = !isVisible(at)
  const isInk = isTransparent ? isVisible : darkerThan(picture)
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
