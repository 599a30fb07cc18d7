/** In pixels. Phones show fewer. */
const LONGEST_EDGE = 2000

/** Converts a picture to a JPEG of at most `largest` bytes. Reduces the image size rather than the quality below 0.6. */
export async function smallJpeg(source: Blob | ImageBitmap, largest: number): Promise<Blob> {
  const image = source instanceof Blob ? await createImageBitmap(source) : source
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
      if (picture.size <= largest) return picture
      size = picture.size
    }
    edge = Math.floor(edge * Math.min(0.9, Math.sqrt(largest / size)))
  }
}
