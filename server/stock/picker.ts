/*
 * Answers the requests of the product picker with own stock, sets, insured products, shop items
 * and scanned barcodes. The routes at the end tie each request to a function, which reads records
 * by the search text or filters in the input and shapes the rows. Own items in the two stock lists
 * pass through withImages and withPrices, while shop items get their pictures from withShopImages.
 */
import { unwrapped, type Call, type Reply, type Route, type Row } from '../engine'
import { withImages } from './items'

/** Includes category names, because the category buttons of the picker search for them. */
const searchFields = ['name0', 'name1', 'name2', 'name3', 'name4', 'code', 'bcode']

/** Adds the prices with the field names of order lines. */
const withPrices = (item: Row) => ({
  ...item,
  buyprice: item.price,
  rentprice: item.price2,
  supplyprice: item.price3,
  stock_quantity: item.all_quantity,
})

/**
 * A missing or non-numeric price or quantity counts as 0, so one incomplete line cannot turn the
 * total into NaN. Texts are converted: quantity '2' at price '5000' adds 10,000.
 */
const setTotal = (items: Row[]) =>
  items.reduce((sum, { price, quantity }) => sum + (Number(price) || 0) * (Number(quantity) || 0), 0)

/** The own stock, and each set as a row. */
function ownStock(call: Call): Row {
  const { records, input } = call
  const items = records.list(
    'stock_items',
    {},
    { search: { text: input.search, in: searchFields }, sort: 'num desc' },
  )
  const sets = records.list('product_sets', {}, { search: { text: input.search, in: ['name'] } })
  const setRows = sets.map((set) => {
    // The set's id is written after the spread, so it replaces a product_set_id already stored in
    // the line. A set without categories gets an empty list and a total of 0.
    const set_items: Row[] = (set.categories ?? []).map((item: Row) => ({ ...item, product_set_id: set.id }))
    return {
      num: set.id,
      isSet: true,
      set_name: set.name,
      name0: '세트',
      name3: set.name,
      target: '구입',
      set_items,
      total_price: setTotal(set_items),
      price: setTotal(set_items),
    }
  })
  return {
    data: {
      b_productlist: [{ products: withImages(call, items).map(withPrices) }, { products: setRows }],
    },
  }
}

/** How many of the latest items count as new. */
const NEW_ITEMS = 30

function newItems(call: Call): Row {
  const items = call.records.list('stock_items', {}, { sort: 'num desc', limit: NEW_ITEMS })
  return { data: withImages(call, items).map(withPrices) }
}

/** Products with a welfare code, the same for every company. */
function insuredList({ records, input }: Call): Reply {
  const search = { text: input.search, in: ['pitem', 'pname', 'pcode'] }
  // `num` comes before the spread, so a `num` stored in the product would win over the id.
  return unwrapped(
    records.list('insured_products', {}, { search }).map((product) => ({ num: product.id, ...product })),
  )
}

function shopCategories({ records, input }: Call): Row {
  const rows = records.query(
    `select distinct category from catalogue_items where source = ? and category <> '' order by category`,
    [input.source ?? ''],
  )
  return { data: rows.map((row) => row.category) }
}

function withShopImages({ files, allRecords }: Call, items: Row[]): Row[] {
  const pictures = files.of(allRecords).list(
    'product',
    items.map((item) => item.canonical_id),
  )
  // Keyed by canonical_id, not by num. If several pictures have the same owner, the last one in
  // the list is used.
  const urls = new Map(pictures.map((file) => [file.owner, file.url]))
  return items.map((item) => {
    const url = urls.get(item.canonical_id) ?? ''
    // The item is spread last, so an image field stored in the item replaces the URL found here.
    return { image: url, main_image_url: url, ...item }
  })
}

function shopItems(call: Call): Reply {
  const { records, input } = call
  const size = 20
  // Missing, non-numeric, zero and negative pages become 1, and '2.7' becomes 2. A page beyond the
  // last one is not lowered.
  const page = Math.max(Math.trunc(Number(input.page)) || 1, 1)
  const where = { source: input.source || undefined, category: input.category || undefined }
  const search = { text: input.search, in: ['name'] }
  const totalItems = records.count('catalogue_items', where, search)
  const totalPages = Math.max(1, Math.ceil(totalItems / size))
  // Page links come in blocks of ten: page 23 gives floor(22 / 10) * 10 + 1 = 21, and the block
  // ends at 30 or at the last page if that comes first.
  const pnStart = Math.floor((page - 1) / 10) * 10 + 1
  return unwrapped({
    contentsList: withShopImages(
      call,
      records.list('catalogue_items', where, { search, limit: size, offset: (page - 1) * size }),
    ),
    currentPage: page,
    totalPages,
    totalItems,
    pnStart,
    pnEnd: Math.min(pnStart + 9, totalPages),
  })
}

/** Own items with a scanned barcode, or else items of the shops. */
function scanned({ records, input }: Call): Row {
  // A missing or blank barcode skips both lookups and gives an empty product list.
  const bcode = String(input.bcode ?? '').trim()
  const own = bcode ? records.list('stock_items', { bcode }) : []
  const items = own.length || !bcode ? [] : records.list('catalogue_items', { barcode: bcode })
  // Shop rows are rebuilt with the field names of stock items, so both kinds fit one list;
  // isCatalogItem marks those from a shop.
  const products = [
    ...own.map((item) => ({ ...item, b_product_id: item.num })),
    ...items.map((item) => ({
      num: item.num,
      code: item.canonical_id,
      name0: item.category,
      name1: item.sub_category,
      name2: item.category,
      name3: item.name,
      price: item.shop_price,
      target: '구입',
      isCatalogItem: true,
      catalogNum: item.canonical_id,
      source: item.source,
    })),
  ]
  return { data: { products } }
}

export const pickerRoutes: Route[] = [
  { on: 'GET /getAllProducts', run: ownStock },
  { on: 'GET /getNewProducts', run: newItems },
  { on: 'GET /getProductsFromNest', run: insuredList },
  { on: 'GET /getNoninsuredCategories', run: shopCategories },
  { on: 'POST /getNoninsuredProducts', run: shopItems },
  { on: 'POST /ProductCodeMapping', run: scanned },
]
