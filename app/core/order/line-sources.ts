import type { CatalogItem, InsuredItem, ScannedItem, StoredLine } from '@bridge/server'
import { commaList, entriesOf } from './comma-list'
import { isCatalogSite } from './line-kinds'
import { emptyUnit, firstUnit, MAX_QUANTITY, setQuantity, unitCount, type Item, type OrderLine } from './line'
import { EITHER_TRADE, numberOf, OWN_STOCK_MIN_ID, textOf, wholeNumber, type Trade } from './order-record'

/**
 * Creates order lines, with a function for each source. Only this file and `sent-lines.ts` use the server's names for the
 * fields of a line.
 */
type Sent = {
  [Name in keyof (StoredLine & ScannedItem & InsuredItem & CatalogItem) | keyof EarlierLine]?: unknown
}
/** Field names in drafts of earlier versions. */
interface EarlierLine extends Record<'barcodes' | 'colors' | 'sizes' | 'notes' | 'unitprice', unknown> {
  option: unknown
  optionList: unknown
  _fromRecipient: unknown
  _fromPrevOrder: unknown
}

/** The first ID that is set. */
const idOf = (...values: unknown[]) => (values.find(Boolean) ?? null) as number | string | null

/** The first non-empty value, as a number. */
const firstNumber = (...values: unknown[]): number =>
  numberOf(values.find((value) => value !== null && value !== undefined && value !== ''))

const isOwnNumber = (num: unknown) => numberOf(num) >= OWN_STOCK_MIN_ID
const isRented = (trade: unknown) => trade === '대여'
const tradeOf = (trade: unknown): Trade => (isRented(trade) ? '대여' : '구입')

const namesOf = ({ name, name0, name1, name2, name3, name4 }: Sent) => ({
  category: textOf(name0),
  subcategory: textOf(name1),
  kind: textOf(name2 || name3),
  name: textOf(name3 || name2 || name),
  model: textOf(name4),
})

/** If `name0` is missing, `name` contains the category. */
const withCategory = (sent: Sent): Sent => ({ ...sent, name0: sent.name0 || sent.name })

/** Reads the fields that have the same name in all sources. `own`: the others. */
const itemOf = (sent: Sent, own: Pick<Item, 'from' | 'num'> & Partial<Item>): Item => ({
  ...namesOf(sent),
  company: textOf(sent.company),
  code: textOf(sent.code),
  barcode: textOf(sent.bcode),
  insuranceCode: textOf(sent.icode),
  target: textOf(sent.target) || '구입',
  salePrice: firstNumber(sent.buyprice, sent.price),
  rentalPrice: firstNumber(sent.rentprice, sent.price2),
  supplyPrice: firstNumber(sent.supplyprice, sent.price3),
  listPrice: typeof sent.price === 'number' ? sent.price : null,
  isBox: sent.type === '박스',
  pieces: (sent.type === '박스' && Math.trunc(numberOf(sent.pieces_per_box))) || 1,
  stock: firstNumber(sent.stock_quantity, sent.all_quantity),
  safety: firstNumber(sent.safety),
  location: textOf(sent.location),
  colors: commaList(sent.color),
  sizes: commaList(sent.size),
  set: null,
  shop: isCatalogSite(sent.source)
    ? { key: sent.source, page: textOf(sent.source_url), picture: textOf(sent.main_image_url), options: [] }
    : null,
  ...own,
})

function lineOf(item: Item, chosen: Partial<OrderLine> = {}): OrderLine {
  const trade = chosen.trade ?? tradeOf(item.target)
  const price = chosen.price ?? (isRented(trade) ? item.rentalPrice : item.salePrice)
  return {
    item,
    trade,
    price,
    quantity: 1,
    units: [firstUnit(item)],
    loosePieces: 0,
    option: item.shop?.options[0] ?? '',
    firstPrice: price,
    cameWith: null,
    num: null,
    ...chosen,
  }
}

/** The barcode as displayed. Diabetes supplies include the insurance code: "880 (DM1)". */
export function shownBarcode({ category, barcode, insuranceCode }: Item): string {
  const isDiabetes = category.startsWith('당뇨용품')
  return [barcode, isDiabetes && barcode && insuranceCode && `(${insuranceCode})`].filter(Boolean).join(' ')
}

/** An item of the company's stock. */
export const itemOfStock = (sent: Sent): Item => itemOf(sent, { from: 'stock', num: idOf(sent.num) })

const insuredNames = ({ pitem, pname, pcode, company_name, company }: Sent): Partial<Item> => ({
  category: textOf(pitem),
  subcategory: '',
  kind: textOf(pitem),
  name: textOf(pname),
  code: textOf(pcode),
  company: textOf(company_name || company),
})

/** A product of the insurer's list. */
export const itemOfInsured = (sent: Sent): Item =>
  itemOf(sent, {
    from: 'insured',
    num: idOf(sent.id, sent.num),
    ...insuredNames(sent),
    salePrice: wholeNumber(sent.buy_price),
    rentalPrice: wholeNumber(sent.rent_price),
  })

/** A picked item. Items for sale or rental are sold by default. */
export function lineOfItem(item: Item, trade?: Trade): OrderLine {
  const units = [firstUnit(item, item.from === 'stock' ? shownBarcode(item) : '')]
  if (!trade) return lineOf(item, { units })
  const chosen = { listPrice: isRented(trade) ? item.rentalPrice : item.salePrice }
  return lineOf({ ...item, ...(item.target === EITHER_TRADE && chosen) }, { trade, units })
}

/** A line for each item of a product set, with its quantity in the set. */
export const linesOfSet = ({ set_name, name3, set_items }: Sent): OrderLine[] =>
  ((set_items ?? []) as Sent[]).map((sent) => {
    const quantity = numberOf(sent.quantity) || 1
    const category = textOf(sent.category) || '세트 품목'
    const item = itemOf(sent, {
      from: 'set',
      num: idOf(sent.product_set_id),
      category,
      subcategory: category,
      kind: category,
      name: textOf(sent.name),
      model: `${quantity}개`,
      set: {
        num: idOf(sent.product_set_id),
        name: textOf(set_name || name3),
        item: textOf(sent.id ?? sent.num),
      },
    })
    return lineOf(item, { quantity, units: Array.from({ length: quantity }, () => emptyUnit()) })
  })

/** An item of a supplier shop's catalogue. */
export function lineOfShopItem(sent: Sent, shopName: string, options: string[]): OrderLine {
  const category = textOf(sent.category) || shopName
  const price = numberOf(sent.shop_price)
  const code = textOf(sent.canonical_id)
  return lineOf(
    itemOf(sent, {
      from: 'shop',
      num: idOf(sent.canonical_id),
      category,
      subcategory: textOf(sent.sub_category) || textOf(sent.category),
      kind: category,
      name: textOf(sent.name),
      company: shopName,
      code,
      barcode: code,
      target: '구입',
      salePrice: price,
      listPrice: price,
      colors: [],
      sizes: [],
      shop: {
        key: textOf(sent.source),
        page: textOf(sent.source_url),
        picture: textOf(sent.image),
        options,
      },
    }),
  )
}

/** A product found by a scanned code. `trade` applies only to items for sale or rental. */
export function lineOfScan(sent: Sent, code: string, trade: Trade = '구입'): OrderLine {
  // Older products have their name in `name`.
  const match = sent.name && !sent.name2 ? { ...sent, name2: sent.name, name3: '' } : sent
  const from = match.isCatalogItem ? 'shop' : isOwnNumber(match.num) ? 'stock' : 'insured'
  // The code on the device distinguishes concentrators.
  const item = itemOf(match, {
    from,
    num: idOf(match.isCatalogItem ? match.catalogNum : match.num),
    barcode: code,
    ...(from === 'shop' && { colors: [], sizes: [] }),
  })
  const units = [{ ...firstUnit(item, code), note: textOf(match.note) }]
  const isEither = item.target === EITHER_TRADE
  const line = lineOf(item, { ...(isEither && { trade }), units, firstPrice: null })
  return { ...line, loosePieces: numberOf(match.piece_quantity) }
}

/** A line of a set is stored with all items of the set. `set_item_id` identifies its own. */
function storedSetItem(sent: Sent): Partial<Item> {
  const items: Sent[] = Array.isArray(sent.set_items) ? sent.set_items : []
  const numberIn = ({ id, num }: Sent) => numberOf(id ?? num)
  const shown =
    items.find((one) => numberIn(one) === Number.parseInt(textOf(sent.set_item_id), 10)) ?? items[0]
  const category = textOf(shown?.category || sent.name) || '세트 품목'
  return {
    category,
    subcategory: category,
    kind: category,
    name: textOf(shown?.name ?? sent.name2),
    model: textOf(sent.name4) || (items.length ? `${items.length}개 품목` : ''),
    set: { num: idOf(sent.product_set_id), name: textOf(sent.set_name), item: textOf(sent.set_item_id) },
  }
}

function storedShopItem(sent: Sent): Partial<Item> {
  const option = textOf(sent.catalog_option ?? sent.option)
  return {
    colors: [],
    sizes: [],
    shop: {
      key: textOf(sent.catalogSource ?? sent.source),
      page: textOf(sent.catalogSourceUrl ?? sent.source_url),
      picture: textOf(sent.catalogImageUrl ?? sent.main_image_url),
      options: Array.isArray(sent.optionList) ? sent.optionList : option ? [option] : [],
    },
  }
}

/** A line of a stored order. The quantity of a collected line is negative. */
export function lineOfStored(sent: Sent): OrderLine {
  const isShopItem = Boolean(sent.isCatalogItem || sent.catalog_product_id)
  const own = idOf(sent.b_product_id, sent.product_id, sent.num, sent.id)
  const facts = itemOf(withCategory(sent), { from: 'stock', num: own })
  const item: Item = sent.product_set_id
    ? { ...facts, from: 'set', num: idOf(sent.product_set_id), ...storedSetItem(sent) }
    : isShopItem
      ? {
          ...facts,
          from: 'shop',
          num: idOf(sent.catalogNum, sent.catalog_product_id),
          ...storedShopItem(sent),
        }
      : isOwnNumber(own)
        ? facts
        : { ...facts, from: 'insured', ...(sent.pname ? insuredNames(sent) : {}) }

  const line = lineOf(item, {
    // Scanned lines of earlier versions have no trade of their own.
    trade: tradeOf(sent.selected_target || sent.target),
    quantity: numberOf(sent.quantity) || 1,
    loosePieces: numberOf(sent.piece_quantity),
    option: textOf(sent.catalog_option ?? sent.option),
    num: numberOf(sent.num ?? sent.id) || null,
  })
  const count = unitCount(line)
  const options = (sent.options ?? {}) as Record<string, unknown>
  const [barcodes, colors, sizes, notes] = ['bcode', 'color', 'size', 'note'].map((name) =>
    entriesOf(options[name], count),
  )
  line.units = barcodes.map((barcode, at) => ({
    barcode,
    color: colors[at],
    size: sizes[at],
    note: notes[at],
  }))
  return line
}

/** Copies the lines of a stored order for a new one, except collected lines. */
export const copyLines = (stored: unknown): OrderLine[] =>
  (Array.isArray(stored) ? (stored as Sent[]) : [])
    .filter(({ quantity }) => numberOf(quantity) >= 0)
    .map((line) => ({ ...lineOfStored(line), num: null }))

/** Reorders the item of a stored line at its prices, without the barcodes of the delivered pieces. */
export function lineToOrderAgain(stored: Sent): OrderLine {
  const line = lineOfStored({ ...stored, quantity: 1, piece_quantity: 0, options: null })
  return { ...line, num: null, cameWith: 'earlier order' }
}

/** A line from a draft, including drafts of earlier versions. */
export function lineOfKept(kept: OrderLine | Sent): OrderLine {
  if ('item' in kept && kept.item) return kept as OrderLine
  const { barcodes, colors, sizes, notes, unitprice, ...old } = kept as Sent
  const prices = old.selected_target === '대여' ? { rentprice: unitprice } : { buyprice: unitprice }
  const options = { bcode: barcodes, color: colors, size: sizes, note: notes }
  const line = lineOfStored({
    ...old,
    ...(unitprice === undefined ? {} : prices),
    name3: old.name3 || old.name2,
    options,
  })
  if (line.quantity > MAX_QUANTITY) setQuantity(line, 1)
  const cameWith = old._fromRecipient ? 'client' : old._fromPrevOrder ? 'earlier order' : null
  return { ...line, num: null, cameWith }
}
