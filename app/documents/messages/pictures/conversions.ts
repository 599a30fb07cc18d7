import {
  cleanScan,
  ditherAdaptive,
  FAX_PAGE_SIZE,
  fitToFaxPage,
  sharpen,
  stretchHistogram,
  writeGreys,
  type Size,
} from './fax-pixels'
import { encodeBlackAndWhite } from './png'

/** Runs in a worker, or on the page where there is none. */

/** Rows that are read at a time. */
const STRIP = 128
type Place = ReturnType<typeof fitToFaxPage>

/** The picture at its place on white paper, in greys. */
function draw(image: ImageBitmap, paper: Size, place: Place, filter = 'none'): Uint8Array {
  const context = new OffscreenCanvas(paper.width, paper.height).getContext('2d', {
    willReadFrequently: true,
  })!
  context.fillStyle = '#fff'
  context.fillRect(0, 0, paper.width, paper.height)
  context.imageSmoothingQuality = 'high'
  context.filter = filter
  if (place.width) context.drawImage(image, place.x, place.y, place.width, place.height)
  const greys = new Uint8Array(paper.width * paper.height)
  for (let y = 0; y < paper.height; y += STRIP) {
    const height = Math.min(STRIP, paper.height - y)
    writeGreys(context.getImageData(0, y, paper.width, height).data, greys, y * paper.width)
  }
  return greys
}

/** What a receiving machine makes of a page. */
function convertFaxMode(image: ImageBitmap): Promise<Blob> {
  const greys = draw(image, FAX_PAGE_SIZE, fitToFaxPage(image.width, image.height))
  for (let at = 0; at < greys.length; at++) greys[at] = greys[at] < 128 ? 0 : 255
  return encodeBlackAndWhite(greys, FAX_PAGE_SIZE)
}

/** A photographed or scanned sheet, in twice the detail of a fax page. */
function convertScanMode(image: ImageBitmap): Promise<Blob> {
  const [width, height] = [2 * FAX_PAGE_SIZE.width, 2 * FAX_PAGE_SIZE.height]
  const fitted = fitToFaxPage(image.width, image.height, { width, height })
  const size = { width: Math.max(1, fitted.width), height: Math.max(1, fitted.height) }
  return encodeBlackAndWhite(cleanScan(draw(image, size, { ...size, x: 0, y: 0 }), size), size)
}

/** An identity card or another photograph: dots, so that a face stays one. */
function convertPhotoMode(image: ImageBitmap): Promise<Blob> {
  const place = fitToFaxPage(image.width, image.height)
  const page = new Uint8Array(FAX_PAGE_SIZE.width * FAX_PAGE_SIZE.height).fill(255)
  if (place.width && place.height) {
    const greys = draw(image, place, { ...place, x: 0 }, 'blur(1.2px)')
    stretchHistogram(greys)
    const dots = ditherAdaptive(sharpen(greys, place), place)
    for (let y = 0; y < place.height; y++) {
      page.set(dots.subarray(y * place.width, (y + 1) * place.width), y * FAX_PAGE_SIZE.width + place.x)
    }
  }
  return encodeBlackAndWhite(page, FAX_PAGE_SIZE)
}

export const MESSAGE_PICTURE_BYTES = 300 * 1024
/** More than a telephone shows. */
const LONGEST_EDGE = 2000

/** A JPEG that fits into a message: rather fewer pixels than bad ones. */
async function convertForMessage(image: ImageBitmap): Promise<Blob> {
  const longer = Math.max(image.width, image.height)
  let edge = Math.min(longer, LONGEST_EDGE)
  for (;;) {
    const [width, height] = [image.width, image.height].map((side) =>
      Math.max(1, Math.round((side * edge) / longer)),
    )
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')!
    context.fillStyle = '#fff'
    context.fillRect(0, 0, width, height)
    context.imageSmoothingQuality = 'high'
    context.drawImage(image, 0, 0, width, height)
    let size = 0
    for (const quality of [0.9, 0.75, 0.6]) {
      const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality })
      if (picture.size <= MESSAGE_PICTURE_BYTES) return picture
      size = picture.size
    }
    edge = Math.floor(edge * Math.min(0.9, Math.sqrt(MESSAGE_PICTURE_BYTES / size)))
  }
}

export const CONVERTERS = {
  fax: convertFaxMode,
  scan: convertScanMode,
  photo: convertPhotoMode,
  message: convertForMessage,
}
export type Conversion = keyof typeof CONVERTERS

export async function convert(op: Conversion, source: Blob | ImageBitmap): Promise<Blob> {
  const image = source instanceof Blob ? await createImageBitmap(source) : source
  try {
    return await CONVERTERS[op](image)
  } finally {
    image.close()
  }
}
