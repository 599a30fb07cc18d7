/*
 * Builds a one-bit PNG by hand. The rows are packed to eight pixels per byte, deflated by the
 * platform's compression stream and wrapped in chunks, each with its length and checksum.
 */
import type { Size } from './fax-pixels'

const crcTable = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1
  return crc
})

function chunk(name: string, content: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(content.length + 12)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, content.length)
  bytes.set(new TextEncoder().encode(name), 4)
  bytes.set(content, 8)
  let crc = 0xffffffff
  // The checksum covers the name and the content, but neither the length before them nor its own
  // four bytes.
  for (const byte of bytes.subarray(4, -4)) crc = crcTable[(crc ^ byte) & 255] ^ (crc >>> 8)
  view.setUint32(bytes.length - 4, ~crc)
  return bytes
}

/**
 * Encodes black (0) and white with one bit per pixel. A canvas takes ten times as long, and its files are ten times as
 * large.
 */
export async function encodeBlackAndWhite(pixels: Uint8Array, { width, height }: Size): Promise<Blob> {
  const row = 1 + Math.ceil(width / 8)
  const packed = new Uint8Array(row * height)
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0, to = y * row + 1; x < width; x += 8, to++) {
      let byte = 0
      // `at` runs on across bytes and rows, so `end` is the index after this byte's last pixel.
      // With width 10, the second byte takes two pixels and its low six bits stay 0. White must be
      // 255, because the mask picks a different bit of each pixel.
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
