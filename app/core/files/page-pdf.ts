import bold from 'pretendard/dist/web/static/woff2-subset/Pretendard-Bold.subset.woff2?url'
import regular from 'pretendard/dist/web/static/woff2-subset/Pretendard-Regular.subset.woff2?url'

const PX_PER_MM = 96 / 25.4
const A4 = { width: 210, height: 297 }
const STANDARD_MARGIN = 10.16
const TO_MM = { mm: 1, cm: 10, in: 25.4, px: 1 / PX_PER_MM }
/** At this scale text is as sharp as in print. */
const SCALE = 4
const LOAD_TIMEOUT_MS = 3000

/** The margins of the document's `@page` rule, in millimetres. */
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

/** Lays out the document with its print styles in a hidden frame. Its scripts do not run. */
async function layOut(html: string, width: number): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.style.cssText = `position: fixed; left: -100000px; top: 0; width: ${width}px; height: 1123px; border: 0`
  frame.srcdoc = html.replace(/@page[^{]*\{[^}]*\}/g, '').replace(/@media\s+print/g, '@media all')
  const loaded = new Promise((resolve) => (frame.onload = resolve))
  document.body.append(frame)
  await Promise.race([loaded, new Promise((resolve) => setTimeout(resolve, LOAD_TIMEOUT_MS))])
  await frame.contentDocument!.fonts.ready
  return frame
}

/** Loads an image or font, so that a document can embed it. */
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
/** Embeds the program's font in documents that use it without embedding it. */
async function embedFont(html: string): Promise<string> {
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

/** An SVG cannot load external images, so they are embedded. Unreadable ones are hidden. */
async function embedImages(laidOut: Document): Promise<void> {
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

const UNSPLIT = 'tr, p, li, img, h1, h2, h3'

/** Page ends in pixels: at a forced page break, else before the first element that would be split. */
function pageEnds(body: HTMLElement, sheet: number): number[] {
  const view = body.ownerDocument.defaultView!
  const blocks = [...body.querySelectorAll('*')].map((element) => {
    const { top, bottom } = element.getBoundingClientRect()
    const { breakBefore, breakAfter } = view.getComputedStyle(element)
    const forced = [breakBefore === 'page' && top, breakAfter === 'page' && bottom]
    return { top, bottom, forced, isWhole: element.matches(UNSPLIT) }
  })
  const last = body.getBoundingClientRect().bottom
  const ends: number[] = []
  for (let from = 0; !ends.length || from + 1 < last;) {
    const full = from + sheet
    // A full page may be a fraction of a pixel too high.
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

/** As an SVG image the layout is drawn by the browser, with sharp text at any scale. */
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
 * Makes a PDF inside the page, for plain browsers and for when the host fails. Contents that are too wide are scaled
 * down.
 */
export async function drawPdf(html: string, isLandscape = false): Promise<Uint8Array<ArrayBuffer>> {
  const page = isLandscape ? { width: A4.height, height: A4.width } : A4
  const [top, right, bottom, left] = pageMargins(html)
  const paper = { width: page.width - left - right, height: page.height - top - bottom }
  const library = import('@cantoo/pdf-lib')
  const frame = await layOut(await embedFont(html), Math.round(paper.width * PX_PER_MM))
  try {
    const laidOut = frame.contentDocument!
    await embedImages(laidOut)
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
