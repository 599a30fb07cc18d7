/*
 * Turns a photo or bitmap into one grey byte per pixel. For a JPEG blob it first tries to copy the
 * brightness straight from the decoder and then has to apply the orientation itself. If that
 * yields null, the blob is decoded to a bitmap and drawn strip by strip.
 */
import { writeGreys, type Size } from './fax-pixels'

export interface GreyPicture {
  greys: Uint8Array
  size: Size
}

/** Rows read at a time. */
const STRIP = 128

/** Reads the greys of an image on a white background. */
function drawGreys(image: ImageBitmap): GreyPicture {
  const { width, height } = image
  const context = new OffscreenCanvas(width, STRIP).getContext('2d', {
    willReadFrequently: true,
    alpha: false,
  })!
  context.fillStyle = '#fff'
  const greys = new Uint8Array(width * height)
  for (let y = 0; y < height; y += STRIP) {
    // The canvas is reused for each strip, so without this the previous strip would show through
    // transparent pixels.
    context.fillRect(0, 0, width, STRIP)
    context.drawImage(image, 0, -y)
    // The last strip may be shorter: a height of 300 is read as 128, 128 and 44 rows.
    const rows = Math.min(STRIP, height - y)
    writeGreys(context.getImageData(0, 0, width, rows).data, greys, y * width)
  }
  return { greys, size: { width, height } }
}

/** Applies the camera's orientation: rotates clockwise, then mirrors. */
export function rotate({ greys, size }: GreyPicture, degrees: number, isMirrored: boolean): GreyPicture {
  // Returns the same array, not a copy.
  if (!degrees && !isMirrored) return { greys, size }
  const { width, height } = size
  const isUpright = degrees % 180 === 0
  const to = isUpright ? size : { width: height, height: width }
  /** Index of the pixel in column x and row y after the rotation. */
  const targetOf = (x: number, y: number) => {
    // Degrees other than 0, 90 and 180 are treated as 270.
    const [right, down] = { 0: [x, y], 90: [height - 1 - y, x], 180: [width - 1 - x, height - 1 - y] }[
      degrees
    ] ?? [y, width - 1 - x]
    return down * to.width + (isMirrored ? to.width - 1 - right : right)
  }
  const result = new Uint8Array(greys.length)
  // Neighbours in a row stay equally far apart in the result, so one index per row is enough. For
  // 4 by 3 pixels turned by 90 degrees, the first pixel goes to index 2, the top right corner, and
  // the step is 3.
  const step = targetOf(1, 0) - targetOf(0, 0)
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0, target = targetOf(0, y); x < width; x++, target += step) result[target] = greys[at++]
  }
  return { greys: result, size: to }
}

/** JPEGs store brightness separately. Decoding only that takes half the time. Null if the browser doesn't expose it. */
async function decodeGreys(photo: Blob): Promise<GreyPicture | null> {
  if (!/^image\/jpe?g$/.test(photo.type) || !('ImageDecoder' in globalThis)) return null
  const decoder = new ImageDecoder({ data: await photo.arrayBuffer(), type: 'image/jpeg' })
  try {
    const { image: frame } = await decoder.decode()
    try {
      const { format, visibleRect, rotation, flip } = frame as VideoFrame & {
        rotation?: number
        flip?: boolean
      }
      if (!format?.startsWith('I4') || !visibleRect || rotation === undefined) return null
      const { width, height } = visibleRect
      const planes = new Uint8Array(frame.allocationSize())
      await frame.copyTo(planes)
      // The brightness plane comes first, one byte per pixel, and the colour planes behind it are
      // left out.
      return rotate({ greys: planes.subarray(0, width * height), size: { width, height } }, rotation, !!flip)
    } finally {
      frame.close()
    }
  } catch {
    // A failed decode isn't an error yet, since `readGreys` then tries the bitmap.
    return null
  } finally {
    decoder.close()
  }
}

export async function readGreys(source: Blob | ImageBitmap): Promise<GreyPicture> {
  // A bitmap that was passed in stays open; only the one created below is closed here.
  if (!(source instanceof Blob)) return drawGreys(source)
  const stored = await decodeGreys(source)
  if (stored) return stored
  const image = await createImageBitmap(source)
  try {
    return drawGreys(image)
  } finally {
    image.close()
  }
}
