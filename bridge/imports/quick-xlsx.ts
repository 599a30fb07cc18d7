/*
 * Unpacks only the needed parts of a workbook and reads their XML with regular expressions.
 * `readQuickly` checks the first byte and calls `read`, which finds the first sheet, loads its
 * shared strings and styles, and turns its cells into text. Cells refer to strings and styles by
 * position, so both lists must keep the order of the file. Doubtful content throws `Unusual` from
 * deep inside, and `readQuickly` turns it into null, so a caller gets a whole sheet or nothing.
 */
import { unzipSync } from 'fflate'
import { dayOfCount } from './day'

/**
 * Reads ordinary xlsx files five times as fast as the workbook library. Returns null for anything unusual, which the
 * library must read.
 */

/** `index` counts from 0; `cells` begin at column A. */
interface QuickRow {
  index: number
  isHidden: boolean
  /**
   * Columns without content stay holes in the array, and its length ends at the last cell with
   * content.
   */
  cells: string[]
}

/** Start and end of merged cells; rows and columns count from 0. */
export interface MergedRange {
  s: { r: number; c: number }
  e: { r: number; c: number }
}

/** The first sheet of a workbook. */
export interface RawSheet {
  rows: QuickRow[]
  merges: MergedRange[]
  /** Names of further sheets that are not empty. */
  otherSheets: string[]
}

/**
 * Marks a deliberate retreat, so that `readQuickly` can tell it from a real error, which it logs.
 */
class Unusual extends Error {}

/**
 * The texts come back in the order of `names`, since callers destructure them. An absent part
 * becomes "", in which the later patterns find nothing.
 */
const parts = (bytes: Uint8Array, names: readonly string[]) => {
  const found = unzipSync(bytes, { filter: ({ name }) => names.includes(name) })
  const decoder = new TextDecoder()
  return names.map((name) => (found[name] ? decoder.decode(found[name]) : ''))
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
/**
 * Text without "&" or "_" skips both replacements. "&#65;" becomes "A", and the escape "_x0041_"
 * does too.
 */
const plain = (xml: string): string =>
  /[&_]/.test(xml)
    ? xml
        .replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (_, hex, number, name) =>
          name ? (entities[name] ?? '') : String.fromCodePoint(hex ? parseInt(hex, 16) : Number(number)),
        )
        .replace(/_x([\da-f]{4})_/gi, (_, hex) => String.fromCharCode(parseInt(hex, 16)))
    : xml

/** The text of a cell without phonetic guides. */
function words(xml: string): string {
  // Guides contain `<t>` elements of their own, which would otherwise be joined to the text.
  const texts = xml.includes('<rPh') ? xml.replace(/<rPh.*?<\/rPh>/gs, '') : xml
  let all = ''
  for (const [, text] of texts.matchAll(/<t(?:\s[^>]*)?>([^<]*)<\/t>/g)) all += text
  return plain(all).trim()
}

/** The workbook's shared strings. */
function sharedTexts(xml: string): string[] {
  const texts: string[] = []
  // A single `<t>` lands in group 1, formatted runs in group 2. The empty `<si/>` must match too
  // and add "", or the positions of all later texts would shift by one.
  const items = /<si>(?:<t(?: [^>]*)?>([^<]*)<\/t><\/si>|(.*?)<\/si>)|<si\/>/gs
  for (let item = items.exec(xml); item; item = items.exec(xml)) {
    texts.push(item[1] === undefined ? words(item[2] ?? '') : plain(item[1]).trim())
  }
  return texts
}

/** Whether each cell style shows a plain number, a day, or another format. */
function looks(styles: string): ('number' | 'day' | 'other')[] {
  const codes = new Map(
    [...styles.matchAll(/<numFmt\s[^>]*?>/g)].map(([tag]) => [
      /numFmtId="(\d+)"/.exec(tag)?.[1],
      plain(/formatCode="([^"]*)"/.exec(tag)?.[1] ?? ''),
    ]),
  )
  const kindOf = (id: string) => {
    const number = Number(id)
    // Literal text, colours and padding go first, since their letters would be taken for date
    // codes: `0"day"` is a number.
    const code = codes.get(id)?.replace(/"[^"]*"|\\.|\[[^\]]*\]|_.|\*./g, '')
    if (code === undefined) {
      if ((number >= 14 && number <= 17) || number === 22) return 'day'
      return number <= 13 || (number >= 37 && number <= 40) || number === 48 ? 'number' : 'other'
    }
    // The order matters. "General" contains "e" and "g", which mean 'other' below, and
    // "yyyy-mm-dd" contains "m".
    if (/general/i.test(code)) return 'number'
    if (/[yd]/i.test(code)) return 'day'
    // Patterns such as "00000" or "000-0000" show more than the bare value, so they are no plain
    // numbers.
    return /[mhs가-힣@eg]/i.test(code) || /^[0#]*00|[0#]\s*-\s*[0#]/.test(code) ? 'other' : 'number'
  }
  // A cell's `s` counts within `cellXfs` only; the styles part has `xf` elements in other lists
  // too.
  const [, list = ''] = /<cellXfs[^>]*>(.*?)<\/cellXfs>/s.exec(styles) ?? []
  return [...list.matchAll(/<xf\s[^>]*>/g)].map(([tag]) => kindOf(/numFmtId="(\d+)"/.exec(tag)?.[1] ?? '0'))
}

function dayOf(count: number): string {
  // Programs disagree on dates before March 1900. A value below 1 is a time.
  if (!(count >= 61)) throw new Unusual()
  return dayOfCount(count)
}

/**
 * Letters are digits from 1 to 26, without a zero: "A" gives 0, and "AB" gives 1 * 26 + 2 - 1 =
 * 27. Expects capitals.
 */
function columnOf(letters: string): number {
  let column = 0
  for (let at = 0; at < letters.length; at++) column = column * 26 + letters.charCodeAt(at) - 64
  return column - 1
}

const attribute = (tag: string, name: string) => new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1]

/** The visible sheets and their paths in the archive. */
function sheetsOf(bytes: Uint8Array): { name: string; path: string }[] {
  const [book, relations] = parts(bytes, ['xl/workbook.xml', 'xl/_rels/workbook.xml.rels'])
  // Such workbooks count days from another start, which `dayOf` doesn't allow for.
  if (/date1904="(1|true)"/.test(book)) throw new Unusual()
  const targets = new Map(
    [...relations.matchAll(/<Relationship\s[^>]*>/g)].map(([tag]) => [
      attribute(tag, 'Id'),
      attribute(tag, 'Target'),
    ]),
  )
  return [...book.matchAll(/<sheet\s[^>]*>/g)].flatMap(([tag], at) => {
    const target = targets.get(attribute(tag, 'r:id'))
    if (!target) throw new Unusual()
    const path = target.startsWith('/') ? target.slice(1) : `xl/${target}`
    const isHidden = /hidden/i.test(attribute(tag, 'state') ?? '')
    // Skipping a hidden first sheet would silently make the second one the first.
    if (isHidden && !at) throw new Unusual()
    return isHidden ? [] : [{ name: plain(attribute(tag, 'name') ?? ''), path }]
  })
}

/** A sheet of this size is not empty and need not be unpacked. */
const CERTAINLY_FILLED = 20_000
function filledAmong(bytes: Uint8Array, sheets: { name: string; path: string }[]): string[] {
  const filled = new Set<string>()
  if (!sheets.length) return []
  const small = unzipSync(bytes, {
    // The filter also records: a large sheet is noted as filled by its size and not unpacked.
    filter: ({ name, originalSize }) => {
      if (!sheets.some(({ path }) => path === name)) return false
      if (originalSize > CERTAINLY_FILLED) filled.add(name)
      return originalSize <= CERTAINLY_FILLED
    },
  })
  for (const [name, xml] of Object.entries(small)) {
    if (/<v>|<is>/.test(new TextDecoder().decode(xml))) filled.add(name)
  }
  return sheets.filter(({ path }) => filled.has(path)).map(({ name }) => name)
}

/**
 * Both ends are inclusive: "B2:C4" gives rows 1 to 3 and columns 1 to 2.
 */
const mergedRanges = (xml: string): MergedRange[] =>
  [...xml.matchAll(/<mergeCell\s[^>]*?ref="([A-Z]+)(\d+):([A-Z]+)(\d+)"/g)].map(
    ([, left, top, right, bottom]) => ({
      s: { r: Number(top) - 1, c: columnOf(left) },
      e: { r: Number(bottom) - 1, c: columnOf(right) },
    }),
  )

function read(bytes: Uint8Array): RawSheet {
  const [first, ...others] = sheetsOf(bytes)
  if (!first) throw new Unusual()
  const [sheet, strings, styles] = parts(bytes, [first.path, 'xl/sharedStrings.xml', 'xl/styles.xml'])
  if (!sheet.includes('<sheetData')) throw new Unusual()
  const shared = sharedTexts(strings)
  const kinds = looks(styles)
  // Inline strings have no `<v>`, so they must be handled before the test for a missing value.
  // Error cells count as blank; types not named here, such as booleans, give up the file.
  const valueOf = (attributes: string, xml = ''): string => {
    const type = /\st="(\w+)"/.exec(attributes)?.[1] ?? 'n'
    if (type === 'inlineStr') return words(xml)
    const value = /<v(?:\s[^>]*)?>([^<]*)<\/v>/.exec(xml)?.[1]
    if (value === undefined || type === 'e') return ''
    if (type === 's') return shared[Number(value)] ?? ''
    if (type === 'str') return plain(value).trim()
    if (type !== 'n') throw new Unusual()
    const kind = kinds[Number(/\ss="(\d+)"/.exec(attributes)?.[1] ?? 0)] ?? 'number'
    if (kind === 'other') throw new Unusual()
    // The conversion removes exponents: "1.5E3" becomes "1500".
    return kind === 'day' ? dayOf(Number(value)) : String(Number(value))
  }

  const rows: QuickRow[] = []
  let row: QuickRow | undefined
  // Group 1 holds the attributes of a row, group 2 those of a cell and group 3 its content. A row
  // without attributes gives "", hence the comparison with undefined below.
  const tags = /<row\b([^>]*)>|<c\b([^>]*?)(?:\/>|>(.*?)<\/c>)/gs
  tags.lastIndex = sheet.indexOf('<sheetData')
  for (let tag = tags.exec(sheet); tag; tag = tags.exec(sheet)) {
    const [, ofRow, ofCell, xml] = tag
    if (ofRow !== undefined) {
      const number = /\sr="(\d+)"/.exec(ofRow)?.[1]
      // A row without a number follows the one before it, and the first gets 0.
      const index = number ? Number(number) - 1 : (row?.index ?? -1) + 1
      rows.push((row = { index, isHidden: /\shidden="(1|true)"/.test(ofRow), cells: [] }))
    } else {
      const letters = /\sr="([A-Z]+)/.exec(ofCell)?.[1]
      if (!row || !letters) throw new Unusual()
      if (xml) row.cells[columnOf(letters)] = valueOf(ofCell, xml)
    }
  }
  const merges = mergedRanges(sheet.slice(sheet.indexOf('</sheetData>')))
  return { rows, merges, otherSheets: filledAmong(bytes, others) }
}

export function readQuickly(bytes: Uint8Array): RawSheet | null {
  // Zip archives begin with "PK", and 0x50 is "P". Empty input ends here too.
  if (bytes[0] !== 0x50) return null
  try {
    return read(bytes)
  } catch (error) {
    if (error instanceof Unusual) return null
    // The library has better error messages for damaged and locked files.
    console.warn('엑셀 빠른 읽기 실패:', (error as Error).message)
    return null
  }
}
