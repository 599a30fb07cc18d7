import { $format, $globalState, desktop } from '@/core'
import { todayInKorea } from '@/core/text/format'
import type { PaperOrder } from '../screens'
import { grouped, numberToKorean, numberOfCell } from './amounts'

/** The program has a template for each of these documents. */
export type PaperKind = 'estimate' | 'transaction'

export const PAPERS = {
  estimate: { name: '견적서', template: 'estimatefileNew.html' },
  transaction: { name: '거래명세서', template: 'transactionfileNew.html' },
} as const

/** URLs for browsers. The desktop program's host reads its own files. */
const urls = import.meta.glob<string>('../../../templates/*.html', {
  query: '?url',
  import: 'default',
  eager: true,
})

async function readTemplate(file: string): Promise<string> {
  const host = desktop()
  if (!host) return (await fetch(urls[`../../../templates/${file}`])).text()
  const result = await host.readHtmlFile(file)
  if (!result.success) throw new Error(result.error || 'HTML 파일 읽기 실패')
  return result.content
}

interface PaperFacts {
  order: PaperOrder
  /** URL of the company's stamp, "" for none. */
  stamp: string
  /** Hides personal data from the demo login, on screen and in print. */
  isBlurred: boolean
}

const STATEMENT_ROWS = 18

const supplierCells = () => ({
  'supplier-reg-number': $globalState.company_bnum,
  'supplier-name': $globalState.company || $globalState.company_name,
  'supplier-ceo': $globalState.company_ceo_name,
  'supplier-address': $globalState.company_address,
  'supplier-business': $globalState.company_industry,
  'supplier-item': $globalState.company_type,
  'supplier-manager': $globalState.user_name || $globalState.manager_name,
  'supplier-phone': $format.phone($globalState.company_phone),
})

/** Replaces the content of a cell with an editable text. */
function setField(cell: Element | null, text: string | number) {
  if (!cell) return
  const field = cell.ownerDocument.createElement('span')
  field.className = 'editable-field'
  field.setAttribute('contenteditable', 'plaintext-only')
  field.textContent = String(text)
  cell.replaceChildren(field)
}

function addRow(paper: Document, total: Element, cells: (string | number | null)[], isEmpty = false) {
  const row = paper.createElement('tr')
  row.className = isEmpty ? 'item-row empty-row' : 'item-row'
  cells.forEach((value, at) => {
    const cell = paper.createElement('td')
    cell.className = ['center', 'left', 'center', 'center', 'amount', 'amount', 'left'][at]
    if (at === 0 || isEmpty) cell.textContent = String(value ?? '')
    else {
      setField(cell, value ?? '')
      // Quantity, price and amount: a scan leaves them unchanged.
      if (at > 2 && at < 6) cell.firstElementChild!.setAttribute('inputmode', 'numeric')
      cell.classList.add('editable-cell')
    }
    row.append(cell)
  })
  total.before(row)
}

export function fillPaper(paper: Document, kind: PaperKind, { order, stamp, isBlurred }: PaperFacts): void {
  const [year, month, day] = todayInKorea().split('-')
  const values = {
    ...supplierCells(),
    'client-name-cell': `${order.customer.name} 귀하`,
    'issue-date-cell': `발행일 : ${year}년 ${month}월 ${day}일 `,
  }
  for (const [name, value] of Object.entries(values)) {
    const cell = paper.querySelector(`.${name}`)
    const own = cell?.textContent?.trim() ?? ''
    setField(cell, own && own !== '발행일 :' ? own : value)
    cell?.classList.toggle('blurred', isBlurred)
  }
  if (isBlurred) {
    const style = paper.createElement('style')
    style.textContent = '.blurred { filter: blur(3px) }'
    paper.head.append(style)
  }
  if (stamp) {
    const picture = paper.createElement('img')
    picture.className = 'stamp-img'
    picture.src = stamp
    paper.querySelector('.supplier-ceo')?.append(picture)
  }

  const total = paper.querySelector('#itemTableBody .total-row')
  if (!total) return
  const lines = order.lines.filter(({ quantity }) => quantity > 0)
  lines.forEach(({ item, price, quantity, units }, at) => {
    // The insurer identifies products by this code.
    const name = item.insuranceCode ? `${item.name} (${item.insuranceCode})` : item.name
    const cells = [at + 1, name, units[0]?.size ?? '', quantity, grouped(price), grouped(price * quantity)]
    addRow(paper, total, kind === 'estimate' ? [...cells, units[0]?.note ?? ''] : cells)
  })
  if (kind === 'transaction') {
    for (let at = lines.length + 1; at <= STATEMENT_ROWS; at++)
      addRow(paper, total, [at, null, null, null, null, null], true)
  }
  for (const name of ['#total-quantity', '#total-amount', '.total-amount-text'])
    setField(paper.querySelector(name), '')
  sumUp(paper)
}

export async function makePaper(kind: PaperKind, facts: PaperFacts): Promise<Document> {
  const paper = new DOMParser().parseFromString(await readTemplate(PAPERS[kind].template), 'text/html')
  fillPaper(paper, kind, facts)
  return paper
}

type Root = ParentNode & { activeElement?: Element | null }
const fieldsOf = (row: Element) =>
  [3, 4, 5].map((at) => row.children[at]?.querySelector<HTMLElement>('.editable-field'))

/** Updates the totals, except in the field that is being edited. */
export function sumUp(paper: Root): void {
  let [pieces, amount] = [0, 0]
  for (const row of paper.querySelectorAll('.item-row:not(.empty-row)')) {
    const [quantity, , total] = fieldsOf(row)
    pieces += numberOfCell(quantity?.textContent ?? '')
    amount += numberOfCell(total?.textContent ?? '')
  }
  const write = (cell: string, text: string) => {
    const field = paper.querySelector(`${cell} .editable-field`)
    if (field && field !== paper.activeElement) field.textContent = text
  }
  write('#total-quantity', Number.isNaN(pieces) ? '?' : String(pieces))
  write('#total-amount', grouped(amount))
  write('.total-amount-text', `${numberToKorean(amount)} ( \\${grouped(amount)} )`)
}

/**
 * Updates a row after leaving a field: quantity and price determine the amount, an amount determines the price. Without a
 * change nothing is recomputed: rounding would turn 3 pieces for 10,000 into 3 at 3,333.
 */
export function updateRow(field: Element, before: string | null): void {
  if (field.textContent === before) return
  const row = field.closest('.item-row')
  if (!row) return
  const [quantity, price, total] = fieldsOf(row)
  if (!quantity || !price || !total) return
  const count = numberOfCell(quantity.textContent ?? '')
  if (field === total) {
    const amount = numberOfCell(total.textContent ?? '')
    if (count > 0 && !Number.isNaN(amount)) price.textContent = grouped(Math.round(amount / count))
  } else if (field === quantity || field === price) {
    total.textContent = grouped(Math.round(count * numberOfCell(price.textContent ?? '')))
  }
}

/** Height of a sheet between its margins, relative to the width. */
const SHEET = 281 / 190
const EMPTY = '.empty-row, .info-table tr:has(td:empty)'

/** Leaves out empty rows and boxes that alone would need a second sheet. */
function leaveOutSurplus(paper: Document) {
  const place = document.createElement('div')
  place.style.cssText = 'position: fixed; width: 190mm; visibility: hidden'
  const sheet = place.attachShadow({ mode: 'open' })
  for (const part of paper.querySelectorAll('style, body > div'))
    sheet.append(document.importNode(part, true))
  document.body.append(place)
  const fits = () => place.offsetHeight <= SHEET * place.offsetWidth
  const copies = [...sheet.querySelectorAll(EMPTY)]
  while (copies.length && !fits()) copies.pop()!.remove()
  if (fits()) [...paper.querySelectorAll(EMPTY)].slice(copies.length).forEach((row) => row.remove())
  place.remove()
}

const HINTS = ['', '-', '자동 계산', '입력하세요', '선택하세요', 'placeholder']

/** HTML for printing, with the content of `shown` and without the marks of editable fields. */
export function renderForPrint(paper: Document, shown: ParentNode): string {
  const printed = paper.cloneNode(true) as Document
  printed.body.replaceChildren(...[...shown.children].map((child) => printed.importNode(child, true)))
  const typed = [...shown.querySelectorAll('textarea')]
  printed.querySelectorAll('textarea').forEach((box, at) => {
    const text = printed.createElement('span')
    text.style.whiteSpace = 'pre-wrap'
    text.textContent = typed[at].value
    box.replaceWith(text)
  })
  for (const field of printed.querySelectorAll('.editable-field')) {
    const text = field.textContent?.trim() ?? ''
    // An empty field also removes the stamp beside it.
    if (HINTS.includes(text.toLowerCase())) field.parentElement!.replaceChildren()
    field.removeAttribute('contenteditable')
    // Amounts stay on one line.
    if (!field.closest('.amount')) field.setAttribute('style', 'white-space: pre-wrap')
    field.classList.remove('editable-field')
  }
  leaveOutSurplus(printed)
  return `<!doctype html>\n${printed.documentElement.outerHTML}`
}
