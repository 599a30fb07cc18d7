/** A file attached to an order, a claim or a device. */
export interface Attachment {
  name: string
  url: string
  /** Thumbnail, shown until the image has loaded. */
  thumbUrl?: string | null
}

interface Size {
  width: number
  height: number
}

export function attachmentKind({ name, url }: Attachment): 'pdf' | 'image' | 'file' {
  const ending = /\.(\w+)(?:\?.*)?$/
  const endings = [name, url].map((text) => ending.exec(text)?.[1].toLowerCase())
  if (endings.includes('pdf')) return 'pdf'
  const [own] = endings
  return !own || /^(jpe?g|png|gif|webp|bmp)$/.test(own) ? 'image' : 'file'
}

export const turnedSize = ({ width, height }: Size, rotation: number): Size =>
  rotation % 180 ? { width: height, height: width } : { width, height }

/** Scale that fits an image into the view, at most 1; 0 while a size is unknown. */
export function fitScale(view: Size, picture: Size, rotation = 0): number {
  const { width, height } = turnedSize(picture, rotation)
  return width && height ? Math.min(view.width / width, view.height / height, 1) : 0
}

/** The next zoom, closer if `direction` > 0: a quarter of the current zoom, or of the fitted size (`even`). */
export function nextZoom(zoom: number, direction: number, fit: number, even = false): number {
  const wanted = even ? zoom + (direction > 0 ? 0.25 : -0.25) : zoom * (direction > 0 ? 1.25 : 0.8)
  const most = even || !fit ? 4 : Math.max(4, 2 / fit)
  return Math.min(most, Math.max(0.5, Math.round(wanted * 100) / 100))
}
