/*
 * Turns the lines that a screen sends into rows of `order_lines` and reads those rows back with
 * live stock data. `writeLines` builds a full row per sent line from `itemOf` and `orderFields`,
 * then pairs it with a stored row, so that edits change rows instead of replacing them. Refusals
 * come before the first write, so a refused call has not touched the lines. After the writes,
 * `summarize` derives the order's summary from the stored rows; code that changes `order_lines`
 * elsewhere leaves the summary stale until it is called.
 */
import { refuse, type Records, type Row } from '../engine'
import { barcodesOf, unitOf } from '../effects'
import { summaryOf } from './summary'

/** The number of an own item, or null: lower numbers are insured products, higher ones shop items. */
const ownItem = (id: unknown) => (Number(id) >= 1_000_000 && Number(id) < 10_000_000 ? Number(id) : null)

/**
 * Skips undefined fields but keeps null, 0 and ''. Spreading the result therefore can't replace an
 * earlier value with undefined.
 */
const pick = (from: Row, ...names: string[]) =>
  Object.fromEntries(names.filter((name) => from[name] !== undefined).map((name) => [name, from[name]]))

const names = ['name0', 'name1', 'name2', 'name3', 'name4', 'code', 'company']

/** Concentrators are identified by their number: if the line contains another one, it means that device. */
function deviceOf(records: Records, id: number, sent: Row): Row | undefined {
  const own = records.get('stock_items', id)
  const [number, ...more] = barcodesOf({ options: sent.options, bcode: own?.bcode })
  // Keeps the sent item for returns, for several numbers and for items that are no registered
  // unit. Otherwise a line for item H-1 whose only number is M-1 goes on to look up the item of
  // M-1.
  if (!own?.bcode || !unitOf(records, own.bcode) || sent.quantity < 0 || more.length || number === own.bcode)
    return own
  const meant = records.first('stock_items', { bcode: number })
  if (!meant && !unitOf(records, number)) refuse(400, `등록되지 않은 산소발생기입니다. (${number})`)
  return meant ?? own
}

const numbersOf = ({ catalogNum, product_set_id, set_item_id, b_product_id, product_id }: Row) => [
  catalogNum,
  product_set_id,
  set_item_id,
  b_product_id,
  product_id,
]

function shopItem(sent: Row): Row {
  const number = sent.catalogNum ?? sent.catalog_product_id ?? null
  const { catalogName = '', catalogCategory: category = '', option = '' } = sent
  return {
    isCatalogItem: true,
    catalogNum: number,
    catalog_product_id: number,
    ...pick(sent, 'catalogSource', 'catalogSourceUrl', 'catalogImageUrl', 'catalogShopPrice'),
    catalogName,
    catalog_option: option,
    name: category,
    name0: category,
    name2: catalogName,
    name3: catalogName,
  }
}

function setItem(records: Records, sent: Row): Row {
  const set = records.get('product_sets', sent.product_set_id)
  const set_items: Row[] = set?.categories ?? []
  const item = set_items.find(({ id }) => String(id) === String(sent.set_item_id))
  return {
    isSetItem: true,
    ...pick(sent, 'product_set_id', 'set_item_id'),
    set_name: set?.name ?? sent.set_name ?? '',
    set_items,
    name: item?.category ?? '',
    name2: item?.name ?? '',
  }
}

/** The item fields of a line. They are copies, because the item may change or be deleted. */
function itemOf(records: Records, sent: Row): Row {
  if (sent.isCatalogItem || sent.catalogNum) return shopItem(sent)
  if (sent.product_set_id) return setItem(records, sent)
  const id = sent.b_product_id || sent.product_id || sent.id
  const b_product_id = ownItem(id)
  const own = b_product_id && deviceOf(records, b_product_id, sent)
  if (own) {
    const facts = pick(own, ...names, 'bcode', 'icode', 'target', 'type', 'pieces_per_box', 'tax')
    return { b_product_id: own.num, product_id: null, name: own.name0, ...facts }
  }
  // An imported line may have no product. Screens send its own number.
  const line = id && !sent.pcode ? records.get('order_lines', id) : undefined
  if (line && !numbersOf(line).some(Boolean)) return pick(line, 'name', ...names)
  const insured = id && !b_product_id ? records.get('insured_products', id) : undefined
  const { pitem, pname, pcode, company_name, target } = { ...insured, ...sent }
  return {
    b_product_id,
    product_id: b_product_id ? null : (id ?? null),
    name: pitem || sent.name || sent.name0 || '',
    ...pick(sent, ...names),
    ...(pname ? { name2: pname, code: pcode, company: company_name, target, pitem, pname, pcode } : {}),
  }
}

/** The fields of a line that the order decides: quantity, price, options. */
function orderFields(sent: Row): Row {
  // A missing quantity means 1, but null, '' and text that is no number become 0. A negative one
  // is kept, since it marks a collected line.
  return {
    ...pick(sent, 'buyprice', 'rentprice', 'price', 'options'),
    quantity: sent.quantity === undefined ? 1 : Number(sent.quantity) || 0,
    piece_quantity: Number(sent.piece_quantity) || 0,
    selected_target: sent.selected_target ?? '구입',
  }
}

/**
 * The position in the list counts: b_product_id 1000005 gives ',,,1000005,' and the same number as
 * product_id gives ',,,,1000005'. Lines without a number are told apart by their names.
 */
function identity(line: Row): string {
  const numbers = numbersOf(line)
  return (numbers.some(Boolean) ? numbers : [line.name, line.name2, line.name3]).join()
}

const isCollected = (line: Row) => line.quantity < 0

const isAlike = (one: Row, other: Row) =>
  identity(one) === identity(other) && isCollected(one) === isCollected(other)

const isSame = (one: Row, other: Row) =>
  isAlike(one, other) &&
  (one.catalog_option ?? '') === (other.catalog_option ?? '') &&
  String(one.options?.bcode ?? '') === String(other.options?.bcode ?? '')

/**
 * Replaces the lines of an order. Lines that existed before are only changed: they keep the names of their item and
 * their collection, which screens don't send back.
 */
export function writeLines(records: Records, order: number, sent: Row[]): void {
  const left = records.list('order_lines', { order_id: order })
  const lines = sent.map((line) => ({ ...itemOf(records, line), ...orderFields(line) }) as Row)
  const devices = lines.filter((line) => line.quantity > 0).flatMap(barcodesOf)
  // True from the second appearance on: in H-1, M-1, H-1 the last one has index 2, but `indexOf`
  // gives 0. Barcodes of ordinary goods may repeat.
  const twice = devices.find((number, at) => devices.indexOf(number) < at && unitOf(records, number))
  if (twice) refuse(409, `이미 주문에 있는 산소발생기입니다. (${twice})`)
  const known = new Map<Row, Row>()
  // Exact matches are paired first. With stored options L and XL and only XL sent, a single loose
  // pass could give the XL line the row of L and delete the row of XL.
  for (const fits of [isSame, isAlike]) {
    for (const line of lines.filter((line) => !known.has(line))) {
      const index = left.findIndex((other) => fits(line, other))
      if (index >= 0) known.set(line, left.splice(index, 1)[0])
    }
  }
  // `isAlike` needs the same sign, so a stored -1 sent back as 1 stays in `left`, just like a
  // collected line that was dropped. This has to be checked before the removal below.
  if (left.some(isCollected)) {
    refuse(409, '회수된 품목은 수정할 수 없습니다. 배송정보의 [회수취소]로 먼저 되돌려주세요.')
  }
  for (const { id } of left) records.remove('order_lines', { id })
  for (const line of lines) {
    const before = known.get(line)
    // A paired row keeps its item fields. Prices and options that weren't sent stay too, but a
    // missing quantity, piece quantity or target is reset to 1, 0 or 구입.
    if (!before) records.add('order_lines', { ...line, order_id: order })
    else
      records.change('order_lines', before.id, { ...orderFields(line), catalog_option: line.catalog_option })
  }
  summarize(records, order)
}

/** Updates the summary of the lines in the order. */
export function summarize(records: Records, order: number): Row {
  return records.change('orders', order, summaryOf(records.list('order_lines', { order_id: order })))!
}

/** Lines with the current stock of their items. */
export const readLines = (records: Records, where: Row): Row[] =>
  withStock(records, records.list('order_lines', where))

export function withStock(records: Records, lines: Row[]): Row[] {
  // One query serves all lines, and lines without an own item cause none.
  const wanted = [...new Set(lines.map((line) => line.b_product_id).filter(Boolean))]
  const items = new Map(
    (wanted.length ? records.list('stock_items', { num: wanted }) : []).map((item) => [item.num, item]),
  )
  return lines.map((line) => {
    const item = items.get(line.b_product_id)
    return item
      ? {
          ...line,
          supplyprice: item.price3,
          stock_quantity: item.all_quantity,
          safety: item.safety,
          location: item.location,
        }
      : line
  })
}
