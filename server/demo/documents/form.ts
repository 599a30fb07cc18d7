/*
 * Lays out a form from top to bottom on the drawing it inherits from. The shared state is `y`, the
 * top of the next block: tables, headings, sentences and signatures are drawn at it and then move
 * it down by the space they used. So the order of the chained calls is the order on the page. No
 * method here checks for the bottom of the page, so callers split long content over several forms.
 */
import { Drawing, widthOf, type Colour } from './drawing'

const grey: Colour = [120, 128, 138]
const pale: Colour = [238, 241, 244]
const [left, right] = [48, 547]

/** "8001011000007" → "800101-1000007" */
export const residentNumber = (number: unknown) =>
  String(number ?? '')
    .replace(/\D/g, '')
    .replace(/^(\d{6})(\d{7})$/, '$1-$2')

/**
 * '2024-01-02' gives '2024년 1월 2일', since `Number` drops the leading zeros. A missing day has no
 * third part and gives ''.
 */
const koreanDay = (day: unknown) => {
  const [year, month, date] = String(day ?? '')
    .split('-')
    .map(Number)
  return date ? `${year}년 ${month}월 ${date}일` : ''
}

/** Wraps a text at a width. */
export function linesOf(text: string, width: number, size: number): string[] {
  // Starting with one empty line means that empty text still gives one line, so a table row
  // without a value keeps its height.
  const lines = ['']
  for (const word of text.split(' ')) {
    const longer = lines.at(-1) ? `${lines.at(-1)} ${word}` : word
    // A word that is too wide for an empty line stays whole on it, so no blank line comes before
    // it.
    if (widthOf(longer, size) > width && lines.at(-1)) lines.push(word)
    else lines[lines.length - 1] = longer
  }
  return lines
}

/** An official form, marked as a sample: title, tables, sentences, date and signature. */
export class Form extends Drawing {
  private y = 112

  constructor(title: string, note = '') {
    super()
    this.text(note, left, 34, { size: 8, colour: grey })
    this.text('견본', right, 34, { size: 9, align: 'right', colour: grey })
    this.text(title, 297, 62, { size: 22, bold: true, align: 'center' })
  }

  table(rows: [name: string, value: unknown, name?: string, value?: unknown][]): this {
    const top = this.y
    for (const row of rows) {
      const wide = row.length < 3
      // Only the first value is wrapped and sets the row's height: two lines give 12 + 30 = 42. A
      // second value stays on one line and has to be short.
      const value = linesOf(String(row[1] ?? ''), wide ? 380 : 130, 10)
      const height = 12 + value.length * 15
      row.forEach((cell, index) => {
        const x = left + [0, 96, 250, 346][index]
        if (index % 2) {
          const lines = index === 1 ? value : [String(cell ?? '')]
          lines.forEach((line, at) => this.text(line, x + 8, this.y + 9 + at * 15))
        } else {
          this.area(x, this.y, 96, height, pale)
          this.text(String(cell), x + 8, this.y + 9, { bold: true, size: 9.5 })
        }
        if (index) this.line([[x, this.y], [x, this.y + height]], 0.5, grey) // prettier-ignore
      })
      this.y += height
      this.line([[left, this.y], [right, this.y]], 0.5, grey) // prettier-ignore
    }
    // Drawn last, because the height is known only after all rows.
    this.frame(left, top, right - left, this.y - top, 0.9)
    this.y += 18
    return this
  }

  heading(text: string): this {
    this.text(text, left, this.y, { size: 11.5, bold: true })
    this.y += 22
    return this
  }

  say(text: string, size = 10): this {
    for (const line of linesOf(text, right - left, size)) {
      this.text(line, left, this.y, { size })
      this.y += size * 1.7
    }
    this.y += 6
    return this
  }

  sign(day: unknown, name: string, seal = name): this {
    this.y += 14
    this.text(koreanDay(day), 297, this.y, { size: 11, align: 'center' })
    this.text(name, right - 52, this.y + 34, { size: 11.5, align: 'right' })
    this.seal(seal.slice(-4), right - 24, this.y + 40, 17)
    this.y += 80
    return this
  }
}
