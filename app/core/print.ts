import { desktop } from './environment'

/** Opens the system's print dialog with a document of our own; rejects when there is none. */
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
  // The printer names its sheets, and a saved file, after the page.
  const { title } = document
  frame.contentWindow!.onafterprint = () => {
    document.title = title
    frame.remove()
  }
  document.title = frame.contentDocument!.title || title
  frame.contentWindow!.print()
}

/** Pictures, given as data addresses, each in the middle of a sheet of A4; only large ones are made to fit. */
export const picturesHtml = (pictures: readonly string[]): string =>
  `<!doctype html><meta charset="utf-8"><style>
    @page { size: A4; margin: 10mm }
    body { margin: 0 }
    img { display: block; width: 100%; height: 276mm; object-fit: scale-down; break-after: page }
    img:last-child { break-after: auto }
  </style>${pictures.map((picture) => `<img src="${picture}">`).join('')}`
export const printPictures = (pictures: readonly string[]): Promise<void> => printHtml(picturesHtml(pictures))
