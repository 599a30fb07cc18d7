import { bare, refuse, written, type Call, type Route, type Row } from '../engine'

function page(call: Call, table: string, search: string[], where: Row = {}): Row {
  const { records, input } = call
  const size = 20
  const current = Number(input.page) || 0
  const choice = { search: { text: input.search, in: search }, sort: 'num desc' }
  const total = records.count(table, where, choice.search)
  const contentsList = records.list(
    table,
    where,
    current ? { ...choice, limit: size, offset: (current - 1) * size } : choice,
  )
  const totalPages = Math.max(1, Math.ceil(total / size))
  return {
    contentsList,
    currentPage: current || 1,
    totalPages,
    totalItems: total,
    pnStart: 1,
    pnEnd: totalPages,
  }
}

const itemSearch = ['name3', 'name4', 'code', 'bcode']

function items(call: Call): Row {
  const { category, subcategory, location } = call.input
  return page(call, 'stock_items', itemSearch, {
    name0: category || undefined,
    name1: subcategory || undefined,
    location: location || undefined,
  })
}

function item(call: Call, number: unknown): Row {
  return call.records.get('stock_items', number) ?? refuse(404, '품목을 찾을 수 없습니다.')
}

function register(call: Call): Row {
  const row = call.records.add('stock_items', written(call, 'stock_items'))
  for (const file of call.uploads) call.files.keep(file, { kind: 'product', owner: row.num })
  return { data: row, message: '품목이 등록되었습니다.' }
}

function change(call: Call): Row {
  const { num } = item(call, call.input.num)
  call.records.change('stock_items', num, written(call, 'stock_items'))
  for (const file of call.uploads) {
    call.files.removeAll('product', num)
    call.files.keep(file, { kind: 'product', owner: num })
  }
  return { message: '품목이 수정되었습니다.' }
}

const itemRoutes: Route[] = [
  { on: 'POST /getProducts', run: items },
  {
    on: 'POST /getProductsDetail',
    run: (call) => {
      const {
        safety,
        productStatus = 0,
        product_condition = '',
        piece_quantity,
        hashtags = [],
      } = item(call, call.input.b_item_id)
      return {
        safety,
        productStatus,
        productCondition: product_condition,
        piece_quantity,
        hashtags,
        response: [],
      }
    },
  },
  { on: 'POST /registerProducts', run: register, status: 201 },
  { on: 'POST /updateProducts/:num', run: change },
  {
    on: 'POST /updateProductsBatch',
    run: ({ records, input }) => {
      for (const { id, location } of (input.products ?? []) as Row[])
        records.change('stock_items', id, { location })
    },
  },
  {
    on: 'POST /updateProductQuantities',
    update: 'stock_items',
    key: 'product_id',
    only: ['quantity', 'pieces_per_box', 'piece_quantity', 'safety'],
  },
  {
    on: 'POST /productPriceUpdate',
    update: 'stock_items',
    key: 'b_product_id',
    only: ['buyprice', 'rentprice', 'supplyprice', 'name2'],
    after: () => ({ message: 'price update success' }),
  },
  {
    on: 'POST /productTargetUpdate',
    run: ({ records, input }) => {
      for (const id of (input.product_ids ?? []) as unknown[]) {
        records.change('stock_items', id, { target: input.target })
      }
      return { message: 'target update success' }
    },
  },
  {
    on: 'POST /stockStatusUpdate',
    run: (call) => {
      const { num } = item(call, call.input.b_item_id)
      call.records.change('stock_items', num, { productStatus: Number(call.input.status) || 0 })
    },
  },
  { on: 'POST /deleteProducts', remove: 'stock_items', key: 'product_id' },
  {
    on: 'POST /deleteProductImage',
    run: (call) => {
      call.files.removeAll('product', item(call, call.input.product_id).num)
      return { message: '이미지가 삭제되었습니다.' }
    },
  },
  {
    on: 'POST /searchProductByBarcode',
    run: ({ records, input }) => ({
      product:
        records.first('stock_items', { bcode: String(input.barcode ?? '') }) ??
        refuse(404, '등록되지 않은 바코드입니다.'),
    }),
  },
  { on: 'POST /productCodeInsert', pending: { message: '' } },
  { on: 'POST /productCodeDelete', pending: { message: '' } },
  { on: 'POST /ProductCodeMapping', pending: { data: { products: [] } } },
  {
    on: 'GET /productImageUrl',
    run: ({ files, input }) => bare({ url: files.list('product', input.product_id)[0]?.url ?? '' }),
  },
  {
    on: 'GET /getAllProducts',
    run: ({ records, input }) => ({
      data: {
        b_productlist: [
          { products: records.list('stock_items', {}, { search: { text: input.search, in: itemSearch } }) },
        ],
      },
    }),
  },
  { on: 'GET /getNewProducts', list: 'stock_items', sort: 'num desc' },
  {
    on: 'GET /getProductsFromNest',
    run: ({ records, input }) =>
      bare(records.list('insured_products', {}, { search: { text: input.search, in: ['pname', 'pcode'] } })),
  },
  { on: 'GET /getNoninsuredCategories', pending: { data: [] } },
  {
    on: 'POST /getNoninsuredProducts',
    run: (call) => bare(page(call, 'catalogue_items', ['name2'], { source: call.input.source || undefined })),
  },
  { on: 'GET /getSafetyStock', pending: { items: [] } },
  {
    on: 'GET /getRecentStockLogs',
    pending: { data: { todaySummary: { inCount: 0, outCount: 0, adjustCount: 0 }, logs: [] } },
  },
  {
    on: 'GET /getTotalStockValue',
    pending: { data: { totalValue: 0, totalProducts: 0, missingSupplyPrice: 0 } },
  },
  { on: 'POST /registerDiabetesNhisProducts', pending: {} },
]

const placeRoutes: Route[] = [
  { on: 'GET /getAllLocations', pending: { data: [] } },
  { on: 'GET /getProductsForLocation', list: 'stock_items', search: itemSearch },
  { on: 'GET /getLocationStockCounts', pending: { data: {} } },
  {
    on: 'GET /getDrawing',
    run: ({ records, files }) => {
      const plan = records.first('floor_plans', {})
      return { data: plan ? { ...plan, background_url: files.get(plan.background)?.url ?? null } : null }
    },
  },
  {
    on: 'POST /saveDrawing',
    run: ({ records, files, input }) => {
      // The address of a background changes with the server's port; its key stays.
      const { name, canvas_width, canvas_height, nodes, background_url } = input
      const background = files.keyIn(background_url) ?? null
      records.save('floor_plans', {}, { name, canvas_width, canvas_height, nodes, background })
      return { message: '도면이 저장되었습니다.' }
    },
  },
  {
    on: 'POST /uploadDrawingBackground',
    run: ({ files, uploads, company }) => {
      const [file] = uploads
      if (!file?.type.startsWith('image/')) refuse(400, '이미지 파일을 선택해주세요.')
      return { data: { url: files.keep(file, { kind: 'floor plan', owner: company }).url } }
    },
  },
  {
    on: 'POST /deleteDrawingBackground',
    run: ({ files, company }) => files.removeAll('floor plan', company),
  },
]

const categoryRoutes: Route[] = [
  {
    on: 'GET /getAllCategories',
    run: ({ records }) => {
      const all = records.list('categories')
      const under = (parent: number | null) => all.filter((row) => (row.parent ?? null) === parent)
      const data = under(null).map(({ num, name }) => ({
        num,
        name,
        subcategories: under(num).map((row) => ({ num: row.num, name: row.name })),
      }))
      return { data }
    },
  },
  { on: 'GET /checkCategory', pending: { exists: false } },
  { on: 'POST /createCategory', pending: { category1Id: 0, category2Id: 0 } },
  { on: 'PUT /updateCategory', pending: {} },
  { on: 'DELETE /deleteCategory', pending: {} },
  { on: 'GET /getSets', list: 'product_sets' },
  { on: 'POST /createSet', create: 'product_sets' },
  { on: 'PUT /updateSet/:id', update: 'product_sets' },
  { on: 'DELETE /deleteSet/:id', remove: 'product_sets' },
]

/** The insurer's product list; the host sends it without a session. */
const insurerProductRoutes: Route[] = [
  {
    on: 'GET /getNhisProductList',
    run: ({ records, input }) => {
      const size = Number(input.per_page) || 30
      const where = { item_name: input.item_name || undefined }
      const search = { text: input.search, in: ['item_name', 'item_code', 'model_name'] }
      const offset = (Math.max(Number(input.page) || 1, 1) - 1) * size
      return {
        products: records.list('insurer_products', where, { search, limit: size, offset }),
        total: records.count('insurer_products', where, search),
        itemNames: [...new Set(records.list('insurer_products').map((row) => row.item_name))],
      }
    },
  },
  { on: 'POST /registerNhisProducts', pending: {} },
  { on: 'POST /saveNhisProductList', pending: {}, for: 'everybody' },
  { on: 'POST /matchNhisNoticePrice', pending: { unmatchedProducts: [] }, for: 'everybody' },
]

export const stockRoutes: Route[] = [
  ...itemRoutes,
  ...placeRoutes,
  ...categoryRoutes,
  ...insurerProductRoutes,
  { on: 'POST /ColorTableGet', list: 'colors' },
  { on: 'GET /naver/searchImages', answer: { data: { images: [] } } },
]
