import type { Size } from './fax-pixels'

const checks = Uint32Array.from({ length: 256 }, (_, byte) => {
  let check = byte
  for (let bit = 0; bit < 8; bit++) check = check & 1 ? 0xedb88320 ^ (check >>> 1) : check >>> 1
  return check
})

function chunk(name: string, content: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(content.length + 12)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, content.length)
  bytes.set(new TextEncoder().encode(name), 4)
  bytes.set(content, 8)
  let check = 0xffffffff
  for (const byte of bytes.subarray(4, -4)) check = checks[(check ^ byte) & 255] ^ (check >>> 8)
  view.setUint32(bytes.length - 4, ~check)
  return bytes
}

/** A picture of nothing but black (0) and white, a bit for each pixel: a tenth of what a canvas writes, and of its time. */
export async function encodeBlackAndWhite(pixels: Uint8Array, { width, height }: Size): Promise<Blob> {
  const row = 1 + Math.ceil(width / 8)
  const packed = new Uint8Array(row * height)
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0, to = y * row + 1; x < width; x += 8, to++) {
      let byte = 0
      for (let bit = 128, end = Math.min(x + 8, width) - x + at; at < end; bit >>= 1)
        byte |= pixels[at++] & bit
      packed[to] = byte
    }
  }
  const head = new Uint8Array(13)
  new DataView(head.buffer).setUint32(0, width)
  new DataView(head.buffer).setUint32(4, height)
  head[8] = 1
  const zipped = new Blob([packed]).stream().pipeThrough(new CompressionStream('deflate'))
  const content = new Uint8Array(await new Response(zipped).arrayBuffer())
  const parts = [chunk('IHDR', head), chunk('IDAT', content), chunk('IEND', new Uint8Array())]
  return new Blob([Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10), ...parts] as BlobPart[], {
    type: 'image/png',
  })
}
