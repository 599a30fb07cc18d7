import bold from 'pretendard/dist/web/static/woff2-subset/Pretendard-Bold.subset.woff2?url'
import regular from 'pretendard/dist/web/static/woff2-subset/Pretendard-Regular.subset.woff2?url'

const PX_PER_MM = 96 / 25.4
const A4 = { width: 210, height: 297 }
const STANDARD_MARGIN = 10.16
const TO_MM = { mm: 1, cm: 10, in: 25.4, px: 1 / PX_PER_MM }
/** Drawn this much larger than on the screen, letters are as sharp as printed ones. */
const SCALE = 4
const PICTURE_TIME = 3000

/** What a document's own page rule leaves free at the top, right, bottom and left, in millimetres. */
export function pageMargins(html: string): [top: number, right: number, bottom: number, left: number] {
  const [, value = ''] = /@page[^{]*\{(?:[^}]*[;\s{])?margin:([^;}]*)/.exec(html) ?? []
  const sides = value
    .trim()
    .split(/\s+/)
    .map((length) => {
      const [, size, unit = 'px'] = /^([\d.]+)(mm|cm|in|px)?$/.exec(length) ?? []
      return Number(size) * TO_MM[unit as keyof typeof TO_MM]
    })
  if (sides.some(Number.isNaN)) return [STANDARD_MARGIN, STANDARD_MARGIN, STANDARD_MARGIN, STANDARD_MARGIN]
  const [top, right = top, bottom = top, left = right] = sides
  return [top, right, bottom, left]
}

/** The document as it is printed, laid out beside the page. Its scripts have no say. */
async function layOut(html: string, width: number): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.style.cssText = `position: fixed; left: -100000px; top: 0; width: ${width}px; height: 1123px; border: 0`
  frame.srcdoc = html.replace(/@page[^{]*\{[^}]*\}/g, '').replace(/@media\s+print/g, '@media all')
  const loaded = new Promise((resolve) => (frame.onload = resolve))
  document.body.append(frame)
  await Promise.race([loaded, new Promise((resolve) => setTimeout(resolve, PICTURE_TIME))])
  await frame.contentDocument!.fonts.ready
  return frame
}

/** A picture or font from the network, so that a document holds it itself. */
export async function asDataAddress(source: string): Promise<string> {
  const reply = await fetch(source)
  if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
  const reader = new FileReader()
  const read = new Promise((resolve) => (reader.onload = resolve))
  reader.readAsDataURL(await reply.blob())
  await read
  return reader.result as string
}

let faces: Promise<string[]> | undefined
/** A document may name the program's own font without carrying it. */
async function withOwnFont(html: string): Promise<string> {
  if (!/Pretendard/.test(html) || /@font-face/.test(html)) return html
  const face = async ([weight, file]: [number, string]) =>
    `@font-face{font-family:Pretendard;font-weight:${weight};src:url(${await asDataAddress(file)})}`
  faces ??= Promise.all(
    (
      [
        [400, regular],
        [700, bold],
      ] as [number, string][]
    ).map(face),
  )
  faces.catch(() => (faces = undefined))
  return `${html}<style>${(await faces).join('')}</style>`
}

/** A drawing holds its pictures itself. One that cannot be had is left out. */
async function bringPictures(laidOut: Document): Promise<void> {
  const pictures = [...laidOut.images].filter(({ src }) => !src.startsWith('data:'))
  await Promise.all(
    pictures.map(async (picture) => {
      const source = await asDataAddress(picture.src).catch((error: Error) => {
        console.warn('문서의 그림을 읽지 못했습니다:', error.message)
        return ''
      })
      if (!source) picture.style.visibility = 'hidden'
      picture.src = source
      await picture.decode().catch(() => {})
    }),
  )
}

const KEPT_WHOLE = 'tr, p, li, img, h1, h2, h3'

/** Where pages end: where the document says so, else before the last thing that would be cut in two. */
function pageEnds(body: HTMLElement, sheet: number): number[] {
  const view = body.ownerDocument.defaultView!
  const blocks = [...body.querySelectorAll('*')].map((element) => {
    const { top, bottom } = element.getBoundingClientRect()
    const { breakBefore, breakAfter } = view.getComputedStyle(element)
    const forced = [breakBefore === 'page' && top, breakAfter === 'page' && bottom]
    return { top, bottom, forced, isWhole: element.matches(KEPT_WHOLE) }
  })
  const last = body.getBoundingClientRect().bottom
  const ends: number[] = []
  for (let from = 0; !ends.length || from + 1 < last;) {
    const full = from + sheet
    // A sheet of exactly one page may be a fraction of a pixel higher than the paper.
    const forced = blocks
      .flatMap((block) => block.forced)
      .filter((at): at is number => !!at && at > from + 1 && at < full + 1)
    const cut = blocks.filter(
      ({ isWhole, top, bottom }) => isWhole && top > from && top < full && bottom > full + 1,
    )
    from = forced.length ? Math.min(...forced) : Math.min(full, ...cut.map(({ top }) => top))
    ends.push(from)
  }
  return ends
}

/** The browser draws its own layout: letters stay letters until they lie on the canvas. */
async function drawingOf(laidOut: Document, width: number, height: number): Promise<HTMLImageElement> {
  const contents = new XMLSerializer().serializeToString(laidOut.documentElement)
  const drawing = new Image()
  drawing.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${contents}</foreignObject></svg>`,
  )}`
  await drawing.decode()
  return drawing
}

/**
 * A document of our own as a PDF, drawn by the page itself: for a browser without the program around it, and for when that
 * fails. Contents that are too wide are made smaller, never cut.
 */
export async function drawPdf(html: string, isLandscape = false): Promise<Uint8Array<ArrayBuffer>> {
  const page = isLandscape ? { width: A4.height, height: A4.width } : A4
  const [top, right, bottom, left] = pageMargins(html)
  const paper = { width: page.width - left - right, height: page.height - top - bottom }
  const library = import('@cantoo/pdf-lib')
  const frame = await layOut(await withOwnFont(html), Math.round(paper.width * PX_PER_MM))
  try {
    const laidOut = frame.contentDocument!
    await bringPictures(laidOut)
    const width = Math.max(laidOut.documentElement.scrollWidth, frame.clientWidth)
    frame.style.width = `${width}px`
    const sheet = Math.floor((width * paper.height) / paper.width)
    const ends = pageEnds(laidOut.body, sheet)
    const height = Math.ceil(ends.at(-1)!)
    const drawing = await drawingOf(laidOut, width, height)

    const { PDFDocument } = await library
    const pdf = await PDFDocument.create()
    const canvas = new OffscreenCanvas(width * SCALE, sheet * SCALE)
    const context = canvas.getContext('2d', { alpha: false })!
    context.scale(SCALE, SCALE)
    context.fillStyle = '#fff'
    const points = 72 / 25.4
    for (const [at, end] of ends.entries()) {
      const from = ends[at - 1] ?? 0
      context.fillRect(0, 0, width, sheet)
      context.drawImage(drawing, 0, -from, width, height)
      context.fillRect(0, end - from, width, sheet)
      const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 })
      pdf
        .addPage([page.width * points, page.height * points])
        .drawImage(await pdf.embedJpg(await picture.arrayBuffer()), {
          x: left * points,
          y: bottom * points,
          width: paper.width * points,
          height: paper.height * points,
        })
    }
    return new Uint8Array(await pdf.save())
  } finally {
    frame.remove()
  }
}
