/** A file that an order, a claim or a device carries. */
export interface Attachment {
  name: string
  url: string
  /** A small picture, shown until the whole one has come. */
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

/** The scale at which a picture fits into the view, never above its own size; 0 while one of them is unknown. */
export function fitScale(view: Size, picture: Size, rotation = 0): number {
  const { width, height } = turnedSize(picture, rotation)
  return width && height ? Math.min(view.width / width, view.height / height, 1) : 0
}

/** A step nearer (`direction` above 0) or back: by a quarter of what is seen, or of the fitting size (`even`). */
export function nextZoom(zoom: number, direction: number, fit: number, even = false): number {
  const wanted = even ? zoom + (direction > 0 ? 0.25 : -0.25) : zoom * (direction > 0 ? 1.25 : 0.8)
  const most = even || !fit ? 4 : Math.max(4, 2 / fit)
  return Math.min(most, Math.max(0.5, Math.round(wanted * 100) / 100))
}
