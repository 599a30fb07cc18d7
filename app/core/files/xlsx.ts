/*
 * Turns tables into the bytes of an .xlsx file: each part is written as an XML string, and the
 * parts are zipped together. All sheets share one collection of styles. Writing a sheet adds the
 * styles it needs and puts their indexes into its cells, so the styles part can be written only
 * after the last sheet. Texts are stored inside their cells, which saves a separate table of
 * shared strings. The parts find each other through relationship ids and paths, which have to
 * agree across several files.
 */
import { strToU8, zipSync } from 'fflate'
import type { ExportColumn, ExportTable } from './table-export'

/** A small workbook writer. A general library takes ten times as long and blocks the page for seconds. */

const PLAIN = { headHeight: 22, headLine: 'thin', colour: 'FFE2E8F0', isCentred: false, isFrozen: true }
/**
 * Colours are ARGB, so the leading FF means opaque. `isFrozen` decides about the filter as well as
 * the fixed header.
 */
const BOXED = { headHeight: 20, headLine: 'thick', colour: 'FF000000', isCentred: true, isFrozen: false }
const HEAD_FILL = 'FF0F4C5C'
/**
 * The id of the built-in number format `#,##0`. Built-in formats need no definition in the styles
 * part.
 */
const AMOUNT = 3
/**
 * The most characters that Excel accepts in one cell.
 */
const MAX_CELL_LENGTH = 32_767

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONS = 'http://schemas.openxmlformats.org/package/2006/relationships'
/**
 * Serves twice: as the namespace of `r:id` in the workbook and as the beginning of each
 * relationship type.
 */
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/**
 * All signs are replaced in a single pass, so the "&" of a fresh "&lt;" is not escaped again. The
 * quote matters because sheet names stand in an attribute.
 */
const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/** Removes characters that XML forbids: with a single one the workbook does not open. */
const xml = (text: string) =>
  text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '').replace(/[&<>"]/g, (sign) => signs[sign])

/** "A", "Z", "AA" */
const letters = (index: number): string =>
  (index < 26 ? '' : letters(Math.floor(index / 26) - 1)) + String.fromCharCode(65 + (index % 26))

/** Collects the cell styles of a workbook. Cells refer to a style by its index. */
function createStyles() {
  // The position is the font id: 0 for ordinary cells, 1 for the header, 2 for red rows.
  const fonts = ['', '<b/><color rgb="FFFFFFFF"/>', '<color rgb="FFDC2626"/>']
  const borders = ['<border/>']
  // Style 0 is the default without a frame. The rows above the header rely on it being first.
  const styles = ['<xf/>']
  // Gives equal parts the same index. `push` returns the new length, so the first real border,
  // added to a list of one, gets 2 - 1 = 1, and an identical one later finds 1 again.
  const indexIn = (list: string[], part: string) =>
    list.includes(part) ? list.indexOf(part) : list.push(part) - 1
  // The order of the sides is fixed by the file format.
  const border = (line: string, colour: string) =>
    `<border>${['left', 'right', 'top', 'bottom']
      .map((side) => `<${side} style="${line}"><color rgb="${colour}"/></${side}>`)
      .join('')}</border>`
  const list = (name: string, parts: string[]) =>
    `<${name} count="${parts.length}">${parts.join('')}</${name}>`
  return {
    // Adds the border first, if it is new, because the style contains its index. Font 1 brings
    // fill 2 with it, so white header text always stands on the dark fill. `alignment` is a piece
    // of XML and must begin with a space.
    styleIndex: (font: 0 | 1 | 2, line: string, colour: string, alignment: string, format = 0) =>
      indexIn(
        styles,
        `<xf numFmtId="${format}" fontId="${font}" fillId="${font === 1 ? 2 : 0}" borderId="${indexIn(borders, border(line, colour))}" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"><alignment vertical="center"${alignment}/></xf>`,
      ),
    // To be called after all sheets are written: a style added later would have an index in the
    // cells but no entry here. Fills 0 and 1 are reserved by the format, which is why the header's
    // own fill is number 2.
    xml: () =>
      `${HEAD}<styleSheet xmlns="${MAIN}">` +
      list(
        'fonts',
        fonts.map(
          (font, index) => `<font>${font}<sz val="${index === 1 ? 10 : 11}"/><name val="맑은 고딕"/></font>`,
        ),
      ) +
      list('fills', [
        '<fill><patternFill patternType="none"/></fill>',
        '<fill><patternFill patternType="gray125"/></fill>',
        `<fill><patternFill patternType="solid"><fgColor rgb="${HEAD_FILL}"/></patternFill></fill>`,
      ]) +
      list('borders', borders) +
      list('cellStyleXfs', ['<xf/>']) +
      list('cellXfs', styles) +
      '</styleSheet>',
  }
}

/**
 * Writes one sheet: the rows above, the header, then the data. The elements must keep their order
 * (views, columns, data, filter, merged cells), or Excel reports a damaged file.
 */
function sheetXml(
  { columns, rows, redRows = [], isBoxed, above = [] }: ExportTable,
  { styleIndex }: ReturnType<typeof createStyles>,
) {
  const { headHeight, headLine, colour, isCentred, isFrozen } = isBoxed ? BOXED : PLAIN
  // The column letters, used for cell addresses as well as for the ranges of the filter and the
  // merged title.
  const names = columns.map((_, index) => letters(index))
  const middle = ' horizontal="center"'
  // Centred cells also wrap, whether or not their column asks for it.
  const styleOf = ({ isAmount, wrap }: ExportColumn, font: 0 | 2) =>
    styleIndex(
      font,
      'thin',
      colour,
      (isCentred ? middle : '') + (wrap || isCentred ? ' wrapText="1"' : ''),
      isAmount ? AMOUNT : 0,
    )
  // An empty value still gets a cell with its style, otherwise the frame would have a gap. Zero is
  // not empty and is written as a number. Everything else becomes an inline string, so a text such
  // as "=1+1" is not calculated.
  const cell = (at: string, value: unknown, style: number) => {
    if (value === null || value === undefined || value === '') return `<c r="${at}" s="${style}"/>`
    if (typeof value === 'number') return `<c r="${at}" s="${style}"><v>${value}</v></c>`
    // Shortened before it is escaped, so that the cut cannot split an entity such as "&amp;".
    const text = xml(String(value).slice(0, MAX_CELL_LENGTH))
    return `<c r="${at}" s="${style}" t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`
  }
  // Walks the columns, not the values: a short row is filled up with empty cells, and values
  // beyond the last column are dropped.
  const line = (number: number, values: readonly unknown[], styles: readonly number[], height = '') =>
    `<row r="${number}"${height}>${names.map((name, index) => cell(name + number, values[index], styles[index])).join('')}</row>`

  const headStyle = styleIndex(1, headLine, colour, `${middle} wrapText="1"`)
  // Styles are looked up once per column here and not once per cell, which keeps long tables fast.
  const plain = columns.map((column) => styleOf(column, 0))
  const red = columns.map((column) => styleOf(column, 2))
  const isRed = new Set(redRows)
  // Row numbers start at 1. With three rows above, the header is row 4 and the first data row is 0
  // + 4 + 1 = 5.
  const head = above.length + 1
  const unframed = columns.map(() => 0)
  return [
    `${HEAD}<worksheet xmlns="${MAIN}"><sheetViews><sheetView workbookViewId="0">`,
    isFrozen
      ? `<pane ySplit="${head}" topLeftCell="A${head + 1}" activePane="bottomLeft" state="frozen"/>`
      : '',
    '</sheetView></sheetViews><cols>',
    ...columns.map(({ width = 18 }, index) => {
      const place = index + 1
      return `<col min="${place}" max="${place}" width="${width}" customWidth="1"/>`
    }),
    '</cols><sheetData>',
    ...above.map((values, index) => line(index + 1, values, unframed)),
    line(
      head,
      columns.map(({ header }) => header),
      columns.map(() => headStyle),
      ` ht="${headHeight}" customHeight="1"`,
    ),
    ...rows.map((values, index) => line(index + head + 1, values, isRed.has(index) ? red : plain)),
    '</sheetData>',
    isFrozen ? `<autoFilter ref="A${head}:${names.at(-1)}${rows.length + head}"/>` : '',
    above.length ? `<mergeCells count="1"><mergeCell ref="A1:${names.at(-1)}1"/></mergeCells>` : '',
    '</worksheet>',
  ].join('')
}

/** Removes characters that sheet names cannot contain. */
const sheetName = (name: string) => name.replace(/[\\/*?:[\]]/g, ' ').slice(0, 31)

/** The bytes of a workbook with one table on each sheet. */
export function writeWorkbook(tables: readonly ExportTable[]): Uint8Array<ArrayBuffer> {
  // One collection for all sheets, because a workbook has a single styles part.
  const styles = createStyles()
  // Must run before `styles.xml()` below, since building the sheets fills the collection. The name
  // is cut to 31 characters before it is escaped, so the limit counts the characters the user
  // sees.
  const sheets = tables.map((table, index) => {
    const place = index + 1
    return {
      place,
      path: `worksheets/sheet${place}.xml`,
      name: xml(sheetName(table.name)),
      content: sheetXml(table, styles),
    }
  })
  // `target` is relative to the folder of the part that the relationships belong to:
  // "xl/workbook.xml" from the root, but "styles.xml" from within "xl".
  const relation = (id: string, kind: string, target: string) =>
    `<Relationship Id="${id}" Type="${OFFICE}/${kind}" Target="${target}"/>`
  const relations = (...parts: string[]) =>
    `${HEAD}<Relationships xmlns="${RELATIONS}">${parts.join('')}</Relationships>`
  const part = (path: string, kind: string) =>
    `<Override PartName="/xl/${path}" ContentType="${TYPE}.${kind}+xml"/>`
  // The ids tie the parts together: sheet 2 is `rId2` in the workbook and in its relationships,
  // which lead to "worksheets/sheet2.xml". `rIdStyles` cannot collide with these numbered ids.
  const files: Record<string, string> = {
    '[Content_Types].xml':
      `${HEAD}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>` +
      part('workbook.xml', 'sheet.main') +
      part('styles.xml', 'styles') +
      `${sheets.map(({ path }) => part(path, 'worksheet')).join('')}</Types>`,
    '_rels/.rels': relations(relation('rId1', 'officeDocument', 'xl/workbook.xml')),
    'xl/workbook.xml': `${HEAD}<workbook xmlns="${MAIN}" xmlns:r="${OFFICE}"><sheets>${sheets
      .map(({ name, place }) => `<sheet name="${name}" sheetId="${place}" r:id="rId${place}"/>`)
      .join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations(
      ...sheets.map(({ path, place }) => relation(`rId${place}`, 'worksheet', path)),
      relation('rIdStyles', 'styles', 'styles.xml'),
    ),
    'xl/styles.xml': styles.xml(),
  }
  for (const { path, content } of sheets) files[`xl/${path}`] = content
  // Encodes as UTF-8, as the XML declaration in `HEAD` promises.
  const packed = Object.entries(files).map(([path, content]) => [path, strToU8(content)])
  // Level 1 is the fastest compression, at the price of a somewhat larger file.
  return zipSync(Object.fromEntries(packed), { level: 1 }) as Uint8Array<ArrayBuffer>
}
