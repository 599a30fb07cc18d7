import { isCatalogSite, tradeOf } from '../../shared/line-kinds'
import { isSameOrderLine } from '../../shared/order-lines'
import { numberOf, type OrderLineDraft, type SetItem } from '../../shared/order-record'
import { getCatalogSourceLabel } from './catalog-item'
import { isOwnStock, shownCode, type StockRow } from './stock-row'

/** An order holds lines of one source and, as a rule, of one trade. */
export const OWN_STOCK = 'warehouse'

export const getSourceLabel = (source: string): string =>
  source === OWN_STOCK ? '내 창고' : getCatalogSourceLabel(source)

const sourceOf = (line: OrderLineDraft): string =>
  line.isCatalogItem || isCatalogSite(line.source) ? (line.source ?? '') : OWN_STOCK

/** The trade that all lines share; empty when they differ or there are none. */
export function sharedTrade(lines: readonly OrderLineDraft[]): string {
  const trades = new Set(lines.map(tradeOf))
  return trades.size === 1 ? [...trades][0] : ''
}

/** Why a pick does not go with the lines that are there; null when it does. */
export function whyNotFromSource(lines: readonly OrderLineDraft[], source: string): string | null {
  if (!lines.length || sourceOf(lines[0]) === source) return null
  return `현재 주문에는 ${getSourceLabel(sourceOf(lines[0]))} 품목만 추가할 수 있습니다.`
}

export function whyNotAs(lines: readonly OrderLineDraft[], trade: string): string | null {
  const shared = sharedTrade(lines)
  return shared && shared !== trade ? `현재 주문에는 ${shared} 제품만 추가할 수 있습니다.` : null
}

/** The line that a repeated pick adds to; none in an order of mixed trades. */
export const lineToRaise = (
  lines: readonly OrderLineDraft[],
  row: StockRow,
  trade: string,
): OrderLineDraft | undefined =>
  sharedTrade(lines)
    ? lines.find((line) => isSameOrderLine(line, row as Partial<OrderLineDraft>) && tradeOf(line) === trade)
    : undefined

/** What stands in the barcode field of a unit. */
const barcodeOf = (row: StockRow): string => (isOwnStock(row) && row.bcode ? shownCode(row, row.bcode) : '')

const UNIT_ENTRIES = ['bcode', 'color', 'size', 'note'] as const

export interface Choices {
  colors: string[]
  sizes: string[]
}

/** The line of one picked piece. */
export function toStockLine(row: StockRow, trade: string, { colors, sizes }: Choices): OrderLineDraft {
  const isRental = trade === '대여'
  const buyprice = isRental ? 0 : numberOf(row.buyprice)
  const rentprice = isRental ? numberOf(row.rentprice) : 0
  const options = UNIT_ENTRIES.map((name) => [name, [...(row.options?.[name] ?? [''])]])
  return {
    ...(row as Partial<OrderLineDraft>),
    color: row.color === undefined ? '' : row.color,
    size: row.size === undefined ? '' : row.size,
    quantity: 1,
    isEditingPrice: false,
    selected_target: trade,
    selectedPrice: row.selectedPrice || row.price,
    unitprice: buyprice + rentprice,
    setBuyprice: buyprice,
    setRentprice: rentprice,
    setUnitprice: buyprice + rentprice,
    barcodes: [barcodeOf(row)],
    colors: [colors[0] ?? ''],
    sizes: [sizes[0] ?? ''],
    notes: [''],
    colorOptions: colors,
    sizeOptions: sizes,
    options: Object.fromEntries(options),
    pitem: row.pitem ?? '',
    pname: row.pname ?? '',
    pcode: row.pcode ?? '',
  }
}

/** The lines of a set, one for each of its items. */
export const toSetLines = (row: StockRow): OrderLineDraft[] =>
  (row.set_items ?? []).map((item: SetItem) => {
    const quantity = numberOf(item.quantity) || 1
    const price = numberOf(item.price)
    return {
      num: item.product_set_id as number,
      name: item.category || '세트 품목',
      name1: item.category || '세트 품목',
      name2: item.name ?? '',
      name3: item.name ?? '',
      name4: `${quantity}개`,
      category: item.category ?? '',
      quantity,
      price,
      buyprice: price,
      unitprice: price,
      selectedPrice: price,
      rentprice: 0,
      setRentprice: 0,
      setBuyprice: price * quantity,
      setUnitprice: price * quantity,
      target: '구입',
      selected_target: '구입',
      barcodes: [''],
      colors: [''],
      sizes: [''],
      notes: [''],
      options: { bcode: [''], color: [''], size: [''], note: [''] },
      colorOptions: [],
      sizeOptions: [],
      isSetItem: true,
      product_set_id: (item.product_set_id as number) ?? null,
      set_name: row.set_name ?? '',
      set_item_id: item.id ?? null,
      set_items: [item],
    }
  })

/** Adds a picked piece to its line. Lists that were out of step with the quantity are left alone. */
export function raiseLine(line: OrderLineDraft, row: StockRow): void {
  const before = numberOf(line.quantity)
  const entries = {
    bcode: barcodeOf(row),
    color: line.colorOptions?.[0] ?? '',
    size: line.sizeOptions?.[0] ?? '',
    note: '',
  }
  const lists = { bcode: line.barcodes, color: line.colors, size: line.sizes, note: line.notes }
  for (const name of UNIT_ENTRIES) {
    // Some forms keep one list under both names.
    for (const list of new Set([lists[name], line.options?.[name]])) {
      if (Array.isArray(list) && list.length === before) list.push(entries[name])
    }
  }
  line.quantity = before + 1
  const isRental = line.selected_target === '대여'
  const total = numberOf(isRental ? line.rentprice : line.buyprice) * line.quantity
  line.setUnitprice = total
  line[isRental ? 'setRentprice' : 'setBuyprice'] = total
}
