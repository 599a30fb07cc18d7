import { desktop } from '../environment'

/** Opens the system's print dialog; rejects if it cannot be opened. */
export async function printHtml(htmlContent: string): Promise<void> {
  const host = desktop()
  if (host) {
    const answer = await host.printDocument({ htmlContent })
    if (!answer.success) throw new Error(answer.error)
    return
  }
  const frame = document.createElement('iframe')
  frame.style.cssText = 'position: fixed; width: 0; height: 0; border: 0'
  frame.srcdoc = htmlContent
  const loaded = new Promise((resolve) => (frame.onload = resolve))
  document.body.append(frame)
  await loaded
  // The page's title is printed on the paper and becomes the name of a saved file.
  const { title } = document
  frame.contentWindow!.onafterprint = () => {
    document.title = title
    frame.remove()
  }
  document.title = frame.contentDocument!.title || title
  frame.contentWindow!.print()
}

/** One A4 page per image (a data URL). Large images are scaled down, small ones keep their size. */
export const picturesHtml = (pictures: readonly string[]): string =>
  `<!doctype html><meta charset="utf-8"><style>
    @page { size: A4; margin: 10mm }
    body { margin: 0 }
    img { display: block; width: 100%; height: 276mm; object-fit: scale-down; break-after: page }
    img:last-child { break-after: auto }
  </style>${pictures.map((picture) => `<img src="${picture}">`).join('')}`
export const printPictures = (pictures: readonly string[]): Promise<void> => printHtml(picturesHtml(pictures))
