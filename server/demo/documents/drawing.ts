/*
 * Collects lines, areas and text as marks on a drawing, and converts them either to a PDF or to a
 * PNG without a graphics library. Coordinates run from the top left with y downwards, and marks
 * are painted in the order in which they were added. Text is drawn from the strokes of its
 * letters, so no font is needed. The PDF keeps strokes as curves and stores letters as reusable
 * forms, while the PNG breaks strokes into short segments and blends them into a pixel buffer.
 */
import { deflateSync } from 'node:zlib'
import { letterOf, type Stroke } from './letters'

export type Colour = [red: number, green: number, blue: number]
export const ink: Colour = [34, 40, 49]

interface Line {
  points: [number, number][]
  isRound?: boolean
  weight: number
  colour: Colour
}
interface Area {
  x: number
  y: number
  width: number
  height: number
  radius: number
  colour: Colour
}
interface Writing {
  x: number
  y: number
  size: number
  text: string
  weight: number
  colour: Colour
}
/**
 * A mark has exactly one of these keys. Both converters test for line and area and treat the rest
 * as writing, so a new kind needs its own branch in each of them.
 */
type Mark = { line: Line } | { area: Area } | { writing: Writing }

/**
 * Letter widths are shares of the text size. Splitting by code point matches how the converters
 * walk the text, which keeps aligned text in place.
 */
export const widthOf = (text: string, size: number) =>
  [...text].reduce((sum, sign) => sum + letterOf(sign).width, 0) * size

/** A page or an image. Later marks cover earlier ones. */
export class Drawing {
  readonly marks: Mark[] = []

  constructor(
    readonly width = 595,
    readonly height = 842,
    /** The background is transparent, so that a seal or signature can cover text. */
    readonly isTransparent = false,
  ) {}

  line(points: [number, number][], weight = 0.8, colour = ink, isRound = false): this {
    this.marks.push({ line: { points, weight, colour, isRound } })
    return this
  }

  area(x: number, y: number, width: number, height: number, colour: Colour, radius = 0): this {
    this.marks.push({ area: { x, y, width, height, radius, colour } })
    return this
  }

  frame(x: number, y: number, width: number, height: number, weight = 0.8, colour = ink): this {
    const [right, bottom] = [x + width, y + height]
    return this.line([[x, y], [right, y], [right, bottom], [x, bottom], [x, y]], weight, colour) // prettier-ignore
  }

  /** `y` is the top of the letters. */
  text(
    text: string,
    x: number,
    y: number,
    {
      size = 10,
      bold = false,
      align = 'left',
      colour = ink,
    }: { size?: number; bold?: boolean; align?: 'left' | 'center' | 'right'; colour?: Colour } = {},
  ): this {
    // Depending on the alignment, x is the left end, the middle or the right end of the text; the
    // stored mark holds the left end. Bold changes just the stroke weight, so the width is the
    // same for both.
    const shift = align === 'left' ? 0 : widthOf(text, size) / (align === 'center' ? 2 : 1)
    this.marks.push({ writing: { text, x: x - shift, y, size, weight: bold ? 0.105 : 0.066, colour } })
    return this
  }

  /** A round seal with a name. */
  seal(text: string, x: number, y: number, size: number): this {
    const red: Colour = [200, 40, 40]
    const [left, top, right, bottom] = [x - size, y - size, x + size, y + size]
    // The ring starts and ends at the top middle, with the corners of a square between. Drawn as a
    // round stroke, the corners become control points and the curve touches the middle of each
    // side, which gives four arcs close to a circle.
    const ring: [number, number][] = [[x, top], [left, top], [left, bottom], [right, bottom], [right, top], [x, top]] // prettier-ignore
    const rows = text.length > 2 ? [text.slice(0, 2), text.slice(2, 4)] : [text]
    const letter = size * (rows.length > 1 ? 0.62 : 0.75)
    this.line(ring, size / 12, red, true)
    // The rows are centred on y as a block. With size 20 and two rows a letter is 12.4 high, so
    // the rows start at y - 12.4 and at y.
    rows.forEach((row, index) =>
      this.text(row, x, y + (index - rows.length / 2) * letter, {
        size: letter,
        align: 'center',
        colour: red,
        bold: true,
      }),
    )
    return this
  }
}

/**
 * Two decimals keep the file small and rule out exponents such as 1e-7, which PDF numbers don't
 * allow.
 */
const short = (number: number) => String(Math.round(number * 100) / 100)
const between = (one: [number, number], other: [number, number]): [number, number] => [
  (one[0] + other[0]) / 2,
  (one[1] + other[1]) / 2,
]

/** Round strokes are curves between the midpoints of the segments, with the points as control points. */
function pathOf({ points, isRound }: Stroke): string {
  const at = ([x, y]: [number, number]) => `${short(x)} ${short(y)}`
  const [first, ...rest] = points
  if (!isRound) return `${at(first)} m ${rest.map((point) => `${at(point)} l`).join(' ')}`
  let path = `${at(first)} m`
  let from = first
  rest.slice(0, -1).forEach((corner, index) => {
    // The last curve ends at the stroke's end point; the others end halfway to the next corner, so
    // that neighbouring curves meet without a kink.
    const to = index === rest.length - 2 ? rest[index + 1] : between(corner, rest[index + 1])
    // PDF has cubic curves only. A curve with one control point becomes cubic when both controls
    // lie two thirds of the way from an end to the corner: from 0 towards a corner at 30, that is
    // 20.
    const bend = (end: [number, number]): [number, number] => [
      end[0] + (2 / 3) * (corner[0] - end[0]),
      end[1] + (2 / 3) * (corner[1] - end[1]),
    ]
    path += ` ${at(bend(from))} ${at(bend(to))} ${at(to)} c`
    from = to
  })
  return path
}

const inHundredths = ([x, y]: [number, number]): [number, number] => [
  Math.round(x * 100),
  Math.round(y * 100),
]
/**
 * The length counts characters, which equals bytes only while the content stays within Latin-1.
 * Letters appear in it by code point number, so Korean text meets this rule.
 */
const stream = (head: string, body: string) =>
  `<< ${head} /Length ${body.length} >>\nstream\n${body}\nendstream`

interface Form {
  name: string
  /** PDF operators that draw the letter and move to the next one. */
  use: string
  object: string
}
/**
 * Shared by all PDFs of the process. A form holds no colour, line weight or object number; the
 * first two come from the text that uses it, and pdfOf assigns the last.
 */
const letterForms = new Map<string, Form>()

/** A letter as a PDF form of 100 by 100 units. */
function formOf(sign: string): Form {
  let form = letterForms.get(sign)
  if (!form) {
    const { strokes, width } = letterOf(sign)
    const paths = strokes.map(
      (stroke) => `${pathOf({ ...stroke, points: stroke.points.map(inHundredths) })} S`,
    )
    const name = `/L${sign.codePointAt(0)}`
    // After drawing, the origin moves right by the letter's width, so the next letter needs no
    // position of its own. A sign without strokes just moves it.
    form = {
      name,
      use: `${paths.length ? `${name} Do ` : ''}1 0 0 1 ${short(width * 100)} 0 cm`,
      object: stream('/Type /XObject /Subtype /Form /BBox [-20 -20 130 130]', paths.join('\n')),
    }
    letterForms.set(sign, form)
  }
  return form
}

const tone = (colour: Colour) => colour.map((part) => short(part / 255)).join(' ')

/** Converts drawings to the pages of a PDF. Each letter is stored once, as a form. */
export function pdfOf(pages: Drawing[]): Buffer {
  // The set keeps a letter once because formOf returns the same object for the same sign. Its
  // insertion order also fixes the object numbers of the letters.
  const letters = new Set<Form>()
  const draw = (mark: Mark): string => {
    if ('line' in mark) {
      const { weight, colour } = mark.line
      return `${tone(colour)} RG ${short(weight)} w ${pathOf(mark.line)} S`
    }
    if ('area' in mark) {
      const { x, y, width, height, colour } = mark.area
      return `${tone(colour)} rg ${short(x)} ${short(y)} ${short(width)} ${short(height)} re f`
    }
    const { text, x, y, size, weight, colour } = mark.writing
    // Letters are 100 units high, so the scale is size / 100 and the weight is multiplied by 100:
    // at size 10, 0.066 becomes 6.6 units and shows as 0.66. The scale isn't rounded, since 0.124
    // would become 0.12. The closing Q undoes the moves between letters.
    const place = `${size / 100} 0 0 ${size / 100} ${short(x)} ${short(y)}`
    const signs = Array.from(text, (sign) => {
      const form = formOf(sign)
      letters.add(form)
      return form.use
    })
    return `q ${tone(colour)} RG ${short(weight * 100)} w ${place} cm ${signs.join('\n')} Q`
  }
  // PDF measures y from the bottom, so the first matrix flips the page: on a height of 842, y =
  // 100 lands at 742. This step must precede the list of names, because drawing is what fills the
  // set of letters.
  const contents = pages.map(({ marks, height }) =>
    stream('', [`1 0 0 -1 0 ${height} cm 1 J 1 j`, ...marks.map(draw)].join('\n')),
  )
  // Objects 1 and 2 are the catalog and the page tree, and each page takes two more. With two
  // pages, the pages are 3 and 5, their contents 4 and 6, and the letters start at 7. The order of
  // the objects array must match.
  const firstLetter = 3 + pages.length * 2
  const names = [...letters].map(({ name }, index) => `${name} ${firstLetter + index} 0 R`).join(' ')
  const kids = pages.map((_, index) => `${3 + index * 2} 0 R`).join(' ')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${kids}] /Resources << /XObject << ${names} >> >> >>`,
    ...pages.flatMap(({ width, height }, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${4 + index * 2} 0 R >>`,
      contents[index],
    ]),
    ...[...letters].map(({ object }) => object),
  ]
  let file = '%PDF-1.4\n'
  // Each offset is taken before its object is appended. Character counts serve as byte offsets
  // because the file is written as Latin-1. An entry of the table must be exactly 20 bytes, hence
  // the space before the line break.
  const places = objects.map((object, index) => {
    const place = String(file.length).padStart(10, '0')
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${place} 00000 n \n`
  })
  const size = objects.length + 1
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}`
  const end = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`
  return Buffer.from(file + table + end, 'latin1')
}

/** Converts a stroke to straight segments, moved and scaled. */
function piecesOf({ points, isRound }: Stroke, x = 0, y = 0, size = 1): [number, number, number, number][] {
  let path = points
  if (isRound && points.length > 2) {
    path = [points[0]]
    let from = points[0]
    points.slice(1, -1).forEach((corner, index) => {
      // The index counts from the second point, so the corner is points[index + 1] and the one
      // after it points[index + 2].
      const next = points[index + 2]
      const to = index === points.length - 3 ? next : between(corner, next)
      // The curves of a seal need more segments than those of a letter.
      const count = Math.hypot(to[0] - from[0], to[1] - from[1]) * size > 12 ? 10 : 4
      for (let step = 1; step <= count; step++) {
        const t = step / count
        const [a, b, c] = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2]
        path.push([a * from[0] + b * corner[0] + c * to[0], a * from[1] + b * corner[1] + c * to[1]])
      }
      from = to
    })
  }
  return path
    .slice(1)
    .map((end, index) => [
      x + path[index][0] * size,
      y + path[index][1] * size,
      x + end[0] * size,
      y + end[1] * size,
    ])
}

const checks = Array.from({ length: 256 }, (_, value) => {
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1
  return value >>> 0
})

function chunk(name: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(name), data])
  // The PNG checksum is a CRC-32 over the name and the data, without the length. The final shift
  // makes it unsigned, as writeUInt32BE rejects negative numbers.
  const check = ~body.reduce((sum, byte) => checks[(sum ^ byte) & 0xff] ^ (sum >>> 8), -1) >>> 0
  const ends = Buffer.alloc(8)
  ends.writeUInt32BE(data.length, 0)
  ends.writeUInt32BE(check, 4)
  return Buffer.concat([ends.subarray(0, 4), body, ends.subarray(4)])
}

/** Converts a drawing to a PNG with `scale` pixels per unit. */
export function pngOf({ width, height, marks, isTransparent }: Drawing, scale = 1): Buffer {
  const [columns, rows] = [Math.round(width * scale), Math.round(height * scale)]
  const pixels = Buffer.alloc(columns * rows * 3, 255)

  /** Colours each pixel by the share that the segment covers. */
  const draw = ([x0, y0, x1, y1]: number[], weight: number, colour: Colour) => {
    // Colour is full up to reach - 1 from the segment and fades out over the last pixel: a weight
    // of 4 gives a reach of 2.5, so full colour ends at 1.5. Thinner lines keep a reach of at
    // least 1 and stay visible.
    const reach = Math.max(weight / 2, 0.5) + 0.5
    const [dx, dy] = [x1 - x0, y1 - y0]
    // This is the squared length; the 1 avoids a division by zero when both ends coincide.
    const length = dx * dx + dy * dy || 1
    const [top, bottom] = [
      Math.max(0, Math.floor(Math.min(y0, y1) - reach)),
      Math.min(rows, Math.max(y0, y1) + reach),
    ]
    // Without these limits, a line past the left or right edge would colour pixels of a
    // neighbouring row.
    const [left, right] = [
      Math.max(0, Math.floor(Math.min(x0, x1) - reach)),
      Math.min(columns, Math.max(x0, x1) + reach),
    ]
    for (let row = top; row < bottom; row++) {
      for (let column = left; column < right; column++) {
        const [x, y] = [column + 0.5 - x0, row + 0.5 - y0]
        // The nearest point is held between the two ends, which also makes the ends of a line
        // round.
        const along = Math.max(0, Math.min(1, (x * dx + y * dy) / length))
        const share = reach - Math.sqrt((x - along * dx) ** 2 + (y - along * dy) ** 2)
        if (share <= 0) continue
        const at = (row * columns + column) * 3
        for (let part = 0; part < 3; part++) {
          pixels[at + part] += (colour[part] - pixels[at + part]) * Math.min(1, share)
        }
      }
    }
  }

  for (const mark of marks) {
    if ('line' in mark) {
      const { line } = mark
      for (const piece of piecesOf(line, 0, 0, scale)) draw(piece, line.weight * scale, line.colour)
    } else if ('area' in mark) {
      const { x, y, width: w, height: h, radius, colour } = mark.area
      // Both edges are rounded in the same way, so areas that touch leave no gap and don't
      // overlap.
      for (let row = Math.round(y * scale); row < Math.round((y + h) * scale); row++) {
        // Rows at a round corner are shorter.
        const line = (row + 0.5) / scale - y
        const corner = Math.max(radius - line, line - h + radius, 0)
        // With a radius of 10 at scale 1, the first row lies 0.5 below the top, so corner is 9.5
        // and the row is about 6.9 shorter on each side.
        const inset = radius - Math.sqrt(radius ** 2 - corner ** 2)
        const [from, to] = [x + inset, x + w - inset].map((edge) => row * columns + Math.round(edge * scale))
        pixels.fill(Buffer.from(colour), from * 3, to * 3)
      }
    } else {
      const { text, y, size, weight, colour } = mark.writing
      let { x } = mark.writing
      for (const sign of text) {
        const { strokes, width: step } = letterOf(sign)
        for (const stroke of strokes) {
          for (const piece of piecesOf(stroke, x * scale, y * scale, size * scale))
            draw(piece, weight * size * scale, colour)
        }
        x += step * size
      }
    }
  }

  // Each PNG row begins with a filter byte. It stays 0, which means unfiltered, and the pixels are
  // copied in after it.
  const lines = Buffer.alloc(rows * (columns * 3 + 1))
  for (let row = 0; row < rows; row++)
    pixels.copy(lines, row * (columns * 3 + 1) + 1, row * columns * 3, (row + 1) * columns * 3)
  const head = Buffer.alloc(13)
  head.writeUInt32BE(columns, 0)
  head.writeUInt32BE(rows, 4)
  head.set([8, 2, 0, 0, 0], 8)
  // PNG requires the header first, transparency before the image data and the end chunk last. Only
  // pure white turns transparent; pixels blended at the edge of a stroke stay opaque.
  return Buffer.concat([
    Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]),
    chunk('IHDR', head),
    // White is transparent.
    ...(isTransparent ? [chunk('tRNS', Buffer.from([0, 255, 0, 255, 0, 255]))] : []),
    chunk('IDAT', deflateSync(lines, { level: 3, windowBits: 12, memLevel: 6 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
