/*
 * Draws a large synthetic photo and times three conversions of it one after another, while a timer
 * loop on the same thread records the longest gap between its own runs. convertPhoto returns the
 * times together with the size of the photo.
 */
import { compressForMessage, toFaxImageFile } from '../../app/documents/messages/pictures/convert'

/** Page for `message-pictures.mjs`. */

/** Draws a document as photographed with a phone in bad light. */
async function takePhoto(): Promise<File> {
  const canvas = new OffscreenCanvas(3024, 4032)
  const context = canvas.getContext('2d')!
  const light = context.createLinearGradient(0, 0, 3024, 4032)
  light.addColorStop(0, '#f4f1e8')
  light.addColorStop(1, '#8f8a80')
  context.fillStyle = light
  context.fillRect(0, 0, 3024, 4032)
  context.fillStyle = '#222'
  context.font = '60px sans-serif'
  for (let line = 0; line < 45; line++) {
    context.fillText('처방전 산소치료 1234-5678 의료기기 요양비 지급청구', 200, 200 + line * 84)
  }
  const picture = context.getImageData(0, 0, 3024, 4032)
  // A fixed seed gives the same grain in each run. Grain lies between -12 and 12: the first seed,
  // 48271, leaves 21 and so gives 9. It is added to red, green and blue alike, and alpha stays as
  // it is. Without the noise, JPEG would shrink the file far more.
  let seed = 1
  for (let at = 0; at < picture.data.length; at += 4) {
    seed = (seed * 48271) % 2147483647
    const grain = (seed % 25) - 12
    for (let part = 0; part < 3; part++) picture.data[at + part] += grain
  }
  context.putImageData(picture, 0, 0)
  const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 })
  return new File([blob], '처방전.jpg', { type: blob.type })
}

async function convertPhoto() {
  const photo = await takePhoto()
  const timed = async (work: () => Promise<File>) => {
    const start = performance.now()
    await work()
    return performance.now() - start
  }
  // Not measured: the first call also starts the worker.
  await compressForMessage(photo)
  // A conversion that holds the main thread for 80 ms delays the next beat and shows up as a pause
  // of at least 80 ms. The loop ends once isOver is set.
  let [pause, last, isOver] = [0, performance.now(), false]
  const beat = () => {
    pause = Math.max(pause, performance.now() - last)
    last = performance.now()
    if (!isOver) setTimeout(beat)
  }
  beat()
  const message = await timed(() => compressForMessage(photo))
  const scan = await timed(() => toFaxImageFile('scan', photo))
  const portrait = await timed(() => toFaxImageFile('photo', photo))
  isOver = true
  return { size: photo.size, message, scan, photo: portrait, pause }
}

Object.assign(window, { convertPhoto })
