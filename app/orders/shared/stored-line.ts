import { commaList, entriesOf } from './comma-list'
import { CATALOG_MIN_ID, numberOf, textOf, type OrderLineDraft, type SetItem } from './order-record'

/** An order line as the server returns it with an order. */
export type StoredLine = Record<string, any>

const firstNumber = (...values: unknown[]): number =>
  numberOf(values.find((value) => value !== null && value !== undefined && value !== ''))

/** Lines of a set are stored with all items of the set; the line itself is one of them. */
function setFields(line: StoredLine): Partial<OrderLineDraft> {
  const items: SetItem[] = Array.isArray(line.set_items) ? line.set_items : []
  const own = items.find((item) => numberOf(item.id ?? item.num) === Number.parseInt(line.set_item_id, 10))
  const shown = own ?? items[0]
  return {
    isSetItem: true,
    name: own?.category || items[0]?.category || textOf(line.name) || '세트 품목',
    name0: textOf(line.name0 || own?.category || line.name),
    name1: textOf(line.set_name) || '세트',
    name2: textOf(shown?.name ?? line.name2),
    name3: textOf(line.set_name),
    name4: textOf(line.name4) || (items.length ? `${items.length}개 품목` : ''),
    set_items: own ? [own] : items,
  }
}

function catalogFields(line: StoredLine): Partial<OrderLineDraft> {
  const number = line.catalogNum || line.catalog_product_id || null
  const option = textOf(line.catalog_option ?? line.option)
  return {
    isCatalogItem: true,
    num:
      numberOf(line.num) >= CATALOG_MIN_ID ? line.num : CATALOG_MIN_ID + (Number.parseInt(number, 10) || 0),
    catalogNum: number,
    source: textOf(line.catalogSource ?? line.source),
    source_url: textOf(line.catalogSourceUrl ?? line.source_url),
    main_image_url: textOf(line.catalogImageUrl ?? line.main_image_url),
    option,
    optionList: Array.isArray(line.optionList) ? line.optionList : option ? [option] : [],
  }
}

/** Turns a stored line into the line that order screens edit: for a copy, an earlier order and the order's own page alike. */
export function fromStoredLine(line: StoredLine): OrderLineDraft {
  // A line is known by its item; `num` alone would be the number of its stored row.
  const item = line.b_product_id || line.product_id || line.num || line.id || null
  const quantity = numberOf(line.quantity) || 1
  const trade = textOf(line.selected_target) || '구입'
  const buyprice = firstNumber(line.buyprice, line.price)
  const rentprice = firstNumber(line.rentprice, line.price2)
  const unitprice = trade === '대여' ? rentprice : buyprice
  const [barcodes, colors, sizes, notes] = ['bcode', 'color', 'size', 'note'].map((name) =>
    entriesOf(line.options?.[name], quantity),
  )
  const text = (name: string) => textOf(line[name])

  return {
    ...line,
    id: item,
    num: item,
    b_product_id: line.b_product_id ?? 0,
    name: text('name'),
    name0: text('name0') || text('name'),
    name1: text('name1'),
    name2: text('name2'),
    name3: text('name3'),
    name4: text('name4'),
    code: text('code'),
    bcode: text('bcode'),
    icode: text('icode'),
    location: text('location'),
    set_name: text('set_name'),
    pitem: text('pitem'),
    pname: text('pname'),
    pcode: text('pcode'),
    selected_target: trade,
    quantity,
    buyprice,
    rentprice,
    supplyprice: firstNumber(line.supplyprice, line.price3),
    unitprice,
    setBuyprice: buyprice * quantity,
    setRentprice: rentprice * quantity,
    setUnitprice: unitprice * quantity,
    originalBuyPrice: buyprice,
    originalRentPrice: rentprice,
    originalUnitPrice: unitprice,
    barcodes,
    colors,
    sizes,
    notes,
    options: { bcode: barcodes, color: colors, size: sizes, note: notes },
    colorOptions: commaList(line.color),
    sizeOptions: commaList(line.size),
    piece_quantity: line.piece_quantity ?? 0,
    stock_quantity: line.stock_quantity ?? 0,
    safety: line.safety ?? 0,
    product_set_id: line.product_set_id ?? null,
    rental_id: line.rental_id ?? null,
    isSetItem: false,
    set_items: [],
    selected: false,
    expanded: false,
    isEditingPrice: false,
    ...(line.product_set_id ? setFields(line) : {}),
    ...(line.isCatalogItem || line.catalog_product_id ? catalogFields(line) : {}),
  }
}

/** A collected line is stored with a negative quantity: it is history, not something to order again. */
export const isCollected = (line: StoredLine): boolean => numberOf(line.quantity) < 0
