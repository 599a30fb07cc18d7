import { smallJpeg } from '@/core/files/small-jpeg'
import {
  cleanScan,
  ditherAdaptive,
  FAX_PAGE_SIZE,
  fitToFaxPage,
  resize,
  sharpen,
  stretch,
  stretchHistogram,
} from './fax-pixels'
import { encodeBlackAndWhite } from './png'
import { readGreys, type GreyPicture } from './read-greys'

/** Runs in a worker, or on the page if workers are unavailable. */

/** Draws an image on a white fax page. */
function drawPage({ size }: GreyPicture, draw: (position: ReturnType<typeof fitToFaxPage>) => Uint8Array) {
  const position = fitToFaxPage(size.width, size.height)
  const page = new Uint8Array(FAX_PAGE_SIZE.width * FAX_PAGE_SIZE.height).fill(255)
  const drawn = draw(position)
  for (let y = 0; y < position.height; y++) {
    page.set(
      drawn.subarray(y * position.width, (y + 1) * position.width),
      y * FAX_PAGE_SIZE.width + position.x,
    )
  }
  return encodeBlackAndWhite(page, FAX_PAGE_SIZE)
}

/** Simulates how the receiving machine prints a page. */
const convertFaxMode = (picture: GreyPicture): Promise<Blob> =>
  drawPage(picture, (position) =>
    resize(picture.greys, picture.size, position).map((grey) => (grey < 128 ? 0 : 255)),
  )

/** A photographed or scanned page, in twice the resolution of a fax page. */
function convertScanMode({ greys, size }: GreyPicture): Promise<Blob> {
  const [width, height] = [2 * FAX_PAGE_SIZE.width, 2 * FAX_PAGE_SIZE.height]
  const fitted = fitToFaxPage(size.width, size.height, { width, height })
  // A phone photo has almost this resolution. Enlarging it after the cleaning looks the same and takes a third less time.
  const isFine = size.width <= fitted.width && size.width > 0.8 * fitted.width
  const clean = isFine
    ? stretch(cleanScan(greys, size), size, fitted)
    : cleanScan(resize(greys, size, fitted), fitted)
  return encodeBlackAndWhite(clean, fitted)
}

/** Identity cards and other photos are dithered, so that faces stay recognisable. */
const convertPhotoMode = (picture: GreyPicture): Promise<Blob> =>
  drawPage(picture, (position) => {
    const greys = resize(picture.greys, picture.size, position, 4)
    stretchHistogram(greys)
    return ditherAdaptive(sharpen(greys, position), position)
  })

export const MESSAGE_PICTURE_BYTES = 300 * 1024

const CONVERTERS = { fax: convertFaxMode, scan: convertScanMode, photo: convertPhotoMode }
export type Conversion = keyof typeof CONVERTERS | 'message'

export async function convert(op: Conversion, source: Blob | ImageBitmap): Promise<Blob> {
  try {
    return await (op === 'message'
      ? smallJpeg(source, MESSAGE_PICTURE_BYTES)
      : CONVERTERS[op](await readGreys(source)))
  } finally {
    if (!(source instanceof Blob)) source.close()
  }
}
