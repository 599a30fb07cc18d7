/*
 * Turns order lines into the product objects that are sent with an order. `toSentLines` writes the
 * common fields, then spreads in further ones by where the item comes from: shop items bring their
 * catalog data, insured items their category, name and code. `optionsOf` supplies the nested
 * options.
 */
import { MAX_QUANTITY, type Item, type OrderLine } from '@/core/order/line'

const isInsuredDiabetes = ({ category }: Item) => category === '당뇨용품(E)'
/**
 * Cuts the code at the first space or bracket: "880 (box)" gives "880". A code that starts with
 * one has no match and stays whole.
 */
const bareCode = (code: string) => /^[^\s(]+/.exec(code)?.[0] ?? code

/**
 * `size`, `color`, `note` and `bcode` have one entry per unit, in the same order, but `icode` has
 * one per piece of `quantity`, limited to 0 to `MAX_QUANTITY`.
 */
function optionsOf({ item, units, quantity }: OrderLine) {
  const isInsured = isInsuredDiabetes(item)
  const codes = units.map(({ barcode }) => barcode)
  return {
    size: units.map(({ size }) => size),
    color: units.map(({ color }) => color),
    note: units.map(({ note }) => note),
    bcode: isInsured ? codes.map(bareCode) : codes,
    icode: Array.from({ length: Math.min(MAX_QUANTITY, Math.max(0, quantity)) }, () =>
      isInsured ? item.insuranceCode : null,
    ),
  }
}

function shopFields({ item, price, option }: OrderLine) {
  return {
    isCatalogItem: true,
    catalogNum: item.num,
    catalogSource: item.shop?.key ?? '',
    catalogName: item.name,
    catalogCategory: item.category,
    catalogSourceUrl: item.shop?.page ?? '',
    catalogImageUrl: item.shop?.picture ?? '',
    catalogShopPrice: price,
    option,
  }
}

/**
 * Sends the three fields together or not at all, so a partly filled item adds nothing.
 */
const welfareFields = ({ category, name, code }: Item) =>
  category && name && code ? { pitem: category, pname: name, pcode: code } : {}

/** Order lines in the server's format. The unused price is null in a new order and 0 in a stored one. */
export const toSentLines = (lines: readonly OrderLine[], order: 'new' | 'stored' = 'new') =>
  lines.map((line) => {
    const { item, trade, price, quantity } = line
    const none = order === 'new' ? null : 0
    return {
      id: item.from === 'stock' || item.from === 'insured' ? item.num : null,
      buyprice: trade === '구입' ? price : none,
      rentprice: trade === '대여' ? price : none,
      quantity,
      selected_target: trade,
      ...(order === 'new' ? { price: item.listPrice } : { piece_quantity: line.loosePieces }),
      isSetItem: item.from === 'set',
      product_set_id: item.set?.num ?? null,
      set_item_id: item.set?.item || null,
      ...(order === 'stored' && item.set ? { set_name: item.set.name } : {}),
      options: optionsOf(line),
      ...(item.from === 'shop' ? shopFields(line) : {}),
      ...(item.from === 'insured' ? welfareFields(item) : {}),
    }
  })
export type SentLine = ReturnType<typeof toSentLines>[number]
