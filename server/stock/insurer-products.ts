/*
 * Maintains the list of products from the insurer and copies chosen ones into the stock. `save`
 * adds or updates list entries, while `matchPrices` changes only known ones and hands back the
 * rest. The two register functions turn their different requests into one shape and leave it to
 * `addToStock` to skip what is already there. Codes and models are trimmed by `text` on the way
 * in, so that stored and sent ones compare equal.
 */
import { digitsOf, type Call, type Records, type Route, type Row } from '../engine'
import { addCategory } from './categories'

const text = (value: unknown) => String(value ?? '').trim()
/**
 * An empty or unreadable amount gives 0 and not NaN.
 */
const amount = (value: unknown) => Number(digitsOf(text(value))) || 0

function list({ records, input }: Call): Row {
  const limit = Number(input.per_page) || 30
  // Pages count from 1, so page 3 with 30 per page starts at 60. A page below 1 is read as 1.
  const offset = (Math.max(Number(input.page) || 1, 1) - 1) * limit
  const where = { item_name: input.item_name || undefined }
  const search = { text: input.search, in: ['item_name', 'item_code', 'model_name', 'company'] }
  // The names come from the whole list and not from the current filter, so a screen can still
  // offer the others.
  const names = records.query(
    `select distinct item_name from insurer_products where item_name <> '' order by item_name`,
  )
  return {
    products: records.list('insurer_products', where, {
      search,
      sort: 'item_name, item_code',
      limit,
      offset,
    }),
    total: records.count('insurer_products', where, search),
    itemNames: names.map((row) => row.item_name),
  }
}

/** Stores products from the insurer's site. Products that are not in the request stay. */
function save({ records, input }: Call): Row {
  const products: Row[] = input.products ?? []
  for (const { itemName, itemCode, modelName, noticePrice, company, country } of products) {
    // Code and model together identify a product. If a request holds the same pair twice, the
    // later entry wins.
    const product = { item_code: text(itemCode), model_name: text(modelName) }
    // A price of 0 or an unreadable one is passed as undefined, so it is not stored as 0.
    records.save('insurer_products', product, {
      item_name: text(itemName),
      company: text(company),
      country: text(country),
      notice_price: amount(noticePrice) || undefined,
    })
  }
  return { message: `${products.length}개 품목이 저장되었습니다.` }
}

/** Updates notice prices and returns the products that are unknown. */
function matchPrices({ records, input }: Call): Row {
  const products: Row[] = input.products ?? []
  // The filter does the update as well: it saves the price of a known product and keeps the
  // unknown ones for the reply.
  const unmatchedProducts = products.filter(({ itemCode, modelName, noticePrice }) => {
    // `save` stores a missing code as an empty text. Searching for null keeps a request without a
    // code from hitting one of those products.
    const coded = records.list('insurer_products', { item_code: text(itemCode) || null })
    // The exact model wins; otherwise the first product with the code is taken. With models X and
    // Y under one code, a price for model Z goes to whichever of them is listed first.
    const found = coded.find((product) => product.model_name === text(modelName)) ?? coded[0]
    if (found) records.change('insurer_products', found.id, { notice_price: amount(noticePrice) })
    return !found
  })
  const matched = products.length - unmatchedProducts.length
  return { unmatchedProducts, message: `${matched}개 품목의 고시가격이 저장되었습니다.` }
}

/** Adds insurer products to the own stock, except those with a known code and model. */
function addToStock(records: Records, category: string, items: Row[]): Row {
  let added = 0
  for (const { known, ...item } of items) {
    // The fields in `known` must match together. Items added earlier in this loop are found as
    // well, so of three products with two alike, 2 are added and 1 is skipped.
    if (records.first('stock_items', known)) continue
    // An item without a subcategory is still added, just without touching the category tree.
    if (item.name1) addCategory(records, category, item.name1)
    records.add('stock_items', { name0: category, ...item, ...known })
    added++
  }
  const skipped = items.length - added
  return {
    message: `${added}개 품목이 등록되었습니다.${skipped ? ` (이미 등록된 ${skipped}개 제외)` : ''}`,
  }
}

function registerAssistive({ records, input }: Call): Row {
  // Names fall back with `||`, so an empty text is replaced like a missing one: an item without a
  // category name is filed under its own name.
  const items = ((input.products ?? []) as Row[]).map((product) => ({
    known: { code: text(product.itemCode), name4: text(product.modelName) },
    name1: text(product.categoryName || product.itemName),
    name3: text(product.itemName || product.modelName),
    company: text(product.company),
    price: amount(product.noticePrice),
    target: input.target || '구입',
  }))
  return addToStock(records, '보조기기', items)
}

function registerConsumables({ records, input }: Call): Row {
  // The code goes to `icode` here and to `code` for assistive devices, so equal codes from the two
  // lists are not taken for the same product.
  const items = ((input.products ?? []) as Row[]).map((product) => ({
    known: { icode: text(product.productCode), name4: text(product.modelName) },
    name1: text(product.categoryName),
    name3: text(product.productName || product.modelName),
    company: text(product.makerName),
    quantity: Number(product.quantity) || 0,
    price: amount(product.price),
  }))
  return addToStock(records, '당뇨용품', items)
}

export const insurerProductRoutes: Route[] = [
  { on: 'GET /getNhisProductList', run: list },
  { on: 'POST /saveNhisProductList', required: ['products[]'], run: save },
  { on: 'POST /matchNhisNoticePrice', required: ['products[]'], run: matchPrices },
  { on: 'POST /registerNhisProducts', required: ['products[]'], run: registerAssistive },
  { on: 'POST /registerDiabetesNhisProducts', required: ['products[]'], run: registerConsumables },
]
