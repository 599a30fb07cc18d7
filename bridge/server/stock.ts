import { list, maybe, record, some, takes } from './path'

export type ItemTarget = '구입' | '대여' | '구입 또는 대여'
export type ItemUnit = '낱개' | '박스'

/** An item of the company's own stock. */
export interface StockItem {
  num: number
  companykey?: number | string
  /** Names of the two categories. */
  name0?: string
  name1?: string
  /** Of an oxygen concentrator: "가정용" or "휴대용". */
  name2?: string
  /** The item's name. */
  name3?: string
  /** Its model. */
  name4?: string
  code?: string
  bcode?: string
  /** Insurance code of a diabetes consumable. */
  icode?: string
  /** Maker. */
  company?: string
  target?: ItemTarget | ''
  type?: ItemUnit
  /** In the unit of `type`: pieces or whole boxes. */
  quantity?: number | string
  pieces_per_box?: number | string
  /** Loose pieces beside the boxes. */
  piece_quantity?: number | string
  /** The whole stock in pieces. */
  all_quantity?: number
  /** In pieces; 0 when not set. */
  safety?: number
  price?: number
  price2?: number
  price3?: number
  /** Some lists carry the prices under these names, too. */
  buyprice?: number
  rentprice?: number
  supplyprice?: number
  color?: string
  size?: string
  tax?: string
  location?: string
  note?: string
  hashtags?: string[] | string
  imageUrl?: string
  image_url?: string
  /** Older names of the same. */
  image?: string
  img?: string
  options?: Partial<Record<'bcode' | 'color' | 'size', string[]>>
  product_condition?: string
  productStatus?: number
}

/** An item of the stock, or a set, as pickers of products list it. */
export interface ListedItem extends StockItem {
  name?: string
  isSet?: boolean
  set_name?: string
  set_items?: { id?: number; category?: string; name?: string; quantity?: number; price?: number }[]
  total_price?: number
}

/** An item of the list of products that the insurance pays for. */
export interface InsuredItem {
  num?: number
  id?: number
  pitem?: string
  pname?: string
  pcode?: string
  company_name?: string
  target?: string
  color?: unknown
  size?: unknown
  buy_price?: number | string
  rent_price?: number | string
  state?: string
  tax?: string
}

/** An item of a supplier shop's catalogue. */
export interface CatalogItem {
  canonical_id?: number | string | null
  /** The shop: "haimedi", "eroum", "kaha" or "medall". */
  source?: string
  name?: string
  category?: string
  sub_category?: string
  /** Thumbnail. */
  image?: string
  main_image_url?: string
  /** Addresses, or the JSON text of a list of them. */
  detail_images?: string[] | string
  shop_price?: number | string | null
  list_price?: number | string | null
  source_price?: number | string | null
  /** Nothing or 0: free. */
  source_shipping_fee?: number | string | null
  source_code?: string
  unified_category?: string
  source_category?: string
  /** The item's page in the shop. */
  source_url?: string
  created_at?: string
  is_out_of_stock?: boolean
  online_sale_blocked?: boolean
  /** A record, or its JSON text. */
  options?: CatalogOptions | string | null
}

export interface CatalogOptions {
  dimensions?: { name?: string; values?: unknown[] }[]
  /** What can be bought: one value of each dimension. */
  variants?: { select?: Record<string, unknown> }[]
}

/** A category of the first level with those below it; items are filed under the names. */
export interface ProductCategory {
  num: number
  name: string
  subcategories?: { num: number; name: string }[]
}

/** One line of a set. It keeps names and a price of its own and no tie to the stock. */
export interface ProductSetItem {
  id?: number
  /** "당뇨용품 > 혈당측정", a first category alone, any text, or nothing. */
  category: string
  name: string
  quantity: number
  price: number
}
export interface ProductSet {
  id: number
  name: string
  categories: ProductSetItem[]
}

/** A picture as the server found it on the web. */
export interface ImageSearchHit {
  id: string | number
  link: string
  thumbnail: string
  title: string
  sizewidth: number | string
  sizeheight: number | string
}

/** A diabetes consumable as the insurer's register has it, with what the company adds. */
export interface RegisteredConsumable {
  productName: string
  productCode: string
  modelName: string
  makerName: string
  categoryName: string
  quantity: number
  price: number
}

/** What a scanned code stands for: a stock item, or one of a catalogue. */
export interface ScannedItem extends Omit<ListedItem, 'num' | 'target'> {
  num?: number | string
  target?: string
  b_product_id?: number
  stock_quantity?: number
  isCatalogItem?: boolean | number
  catalogNum?: number | string | null
  source?: string
}

/** What is counted of an item: boxes or pieces, pieces of a box, loose pieces, and the least that should be there. */
export type ItemCount = 'quantity' | 'pieces_per_box' | 'piece_quantity' | 'safety'

/** A change of the stock, as the server notes it by itself. */
export interface StockLogEntry {
  /** "stock_out", "stock_adjustment"; anything else came in. */
  changeType?: string
  /** In pieces. */
  quantityChange?: number
  createdAt?: string
  changeReason?: string
  customerName?: string
  productName?: string
}

/** An item with the place where it lies. */
export interface PlacedItem {
  id: number
  name0?: string
  name1?: string
  name3?: string
  bcode?: string
  color?: string
  size?: string
  location?: string
}

/** What lies at one place of the store. */
export interface LocationStockSummary {
  /** Pieces. */
  stockCount: number
  itemCount: number
  items: { name: string; quantity: number }[]
}

/** An element of the floor plan: its frame, turned clockwise about its upper left corner. */
interface PlacedNode {
  id: string
  x: number
  y: number
  width: number
  height: number
  rotation: number
}
/** The picture behind everything; its address stands in the drawing. */
export interface BackgroundNode extends PlacedNode {
  isBackground: true
}
export interface ShelfNode extends PlacedNode {
  isShelf: true
  shelfName: string
  rows: number
  cols: number
  /** The place in each cell: `{ '0_2': '가-3' }` is the third cell of the first row. */
  cellMap: Record<string, string>
}
export interface GenericNode extends PlacedNode {
  isGeneric: true
  genericType: string
  fillColor: string
  textContent?: string
}
/** A place that stands by itself. */
export interface LocationNode extends PlacedNode {
  location: string
  shapeType: string
}
export type DrawingNode = BackgroundNode | ShelfNode | GenericNode | LocationNode

/** The floor plan of the store, its elements from the bottom up. */
export interface WarehouseDrawing {
  name: string
  canvasWidth: number
  canvasHeight: number
  nodes: DrawingNode[]
  backgroundUrl: string | null
}
/** The same as it comes back; what earlier versions stored may lack fields. */
export interface StoredDrawing {
  canvas_width?: number | string | null
  canvas_height?: number | string | null
  nodes?: unknown
  background_url?: string | null
}

export const stockPaths = {
  'GET /getAllProducts': takes<{ search: string }>('companykey').gives({
    data: { b_productlist: list<{ products: ListedItem[] }>() },
  }),
  'GET /getNewProducts': takes('companykey').gives({ data: list<ListedItem>() }),
  /** A bare list, or one under either name. */
  'GET /getProductsFromNest': takes<{ search: string }>().gives(
    some<InsuredItem[] | { data?: InsuredItem[]; products?: InsuredItem[] }>(),
  ),
  'POST /getProducts': takes<{
    /** 0: all rows. */
    page: number
    search?: string
    /** Names. */
    category?: string
    subcategory?: string
    location?: string
    status?: number | ''
    stockSt?: 0
    company?: ''
  }>('companykey').gives({
    contentsList: list<ListedItem>(),
    totalPages: maybe<number>(),
    totalItems: maybe<number>(),
  }),
  /** What the list does not say of an item. */
  'POST /getProductsDetail': takes<{ b_item_id: number }>('companykey').gives({
    safety: maybe<number | string>(),
    productCondition: maybe<string>(),
    piece_quantity: maybe<number | string>(),
    hashtags: maybe<string[] | string>(),
  }),
  /** What describes the item, and its new picture where there is one. Counts and prices that are left out stay. */
  'POST /updateProducts/:num': takes<StockItemForm>('companykey', { sends: 'form' }).gives({
    imageError: maybe<boolean>(),
    message: maybe<string>(),
  }),
  /** How much there is now, one field at a time. */
  'POST /updateProductQuantities': takes<{ productId: number } & Partial<Record<ItemCount, number>>>(
    'companykey',
  ),
  'POST /deleteProducts': takes<{ productId: number }>('companykey'),
  'POST /deleteProductImage': takes<{ productId: number; identifier: string | number }>('companykey').gives({
    message: maybe<string>(),
  }),
  /** 404: no item has it. */
  'POST /searchProductByBarcode': takes<{ barcode: string }>('companykey').gives({
    product: maybe<{ num: number; name3?: string }>(),
  }),
  /** `force`: in place of the barcode that the item has. */
  'POST /productCodeInsert': takes<{ bcode: string; b_item_id: number; force: boolean }>('companykey').gives({
    message: maybe<string>(),
  }),
  'POST /productCodeDelete': takes<{ bcode: string; b_item_id: number }>('companykey'),

  /** Items that have a safety stock, and those that ran out. */
  'GET /getSafetyStock': takes<{ includeLinkedCompanies: true }>('companykey').gives({
    items: maybe<ListedItem[]>(),
  }),
  'GET /getRecentStockLogs': takes<{ limit: number }>('companykey').gives({
    data: {
      todaySummary: maybe<Record<'inCount' | 'outCount' | 'adjustCount', number>>(),
      logs: maybe<StockLogEntry[]>(),
    },
  }),
  'GET /getTotalStockValue': takes('companykey').gives({
    data: record<Record<'totalValue' | 'totalProducts' | 'missingSupplyPrice', number>>(),
  }),
  'GET /getOxygenStatusSummary': takes().gives({
    data: record<Record<'total' | 'available' | 'rented' | 'other', number>>(),
  }),
  'GET /productImageUrl': takes<{ productId: number | string; code: string }>().gives({
    url: maybe<string>(),
  }),
  /** `buyprice` is the sale price. */
  'POST /productPriceUpdate': takes<{
    b_product_id: number
    buyprice: number
    rentprice: number
    supplyprice: number
    name2?: string
  }>(null, { says: 'price update success' }),
  'POST /productTargetUpdate': takes<{ productIds: number[]; target: ItemTarget }>(null, {
    says: 'target update success',
  }),
  /** 409 and the like tell why an item is not taken; the number of a new one is not told. */
  'POST /registerProducts': takes<StockItemForm>('companykey', { sends: 'form', status: 201 }),
  /** Items that are in stock already are left as they are. */
  'POST /registerDiabetesNhisProducts': takes<{ products: RegisteredConsumable[] }>('companykey').gives({
    message: maybe<string>(),
  }),
  'POST /ProductCodeMapping': takes<{ bcode: string }>('companykey').gives({
    data: maybe<{ products?: ScannedItem[] } & ScannedItem>(),
  }),

  'POST /ColorTableGet': takes().gives({ data: list<{ num: number; name: string }>() }),

  'GET /getNoninsuredCategories': takes<{ source: string }>().gives({ data: list<string>() }),
  'POST /getNoninsuredProducts': takes<{
    source: string
    search: string
    category: string
    page: number
  }>().gives({
    contentsList: list<CatalogItem>(),
    totalPages: maybe<number>(),
    totalItems: maybe<number>(),
  }),
  /** Colours and sizes of an insured item, with commas between them. */
  'POST /orderupproductload': takes<{ target?: string; number?: string | null }>(null, {
    site: 'brand',
  }).gives({
    result: maybe<{ color?: string; size?: string }[]>(),
  }),

  'GET /getAllCategories': takes('companykey').gives({ data: list<ProductCategory>() }),
  'GET /checkCategory': takes<{ category_level: 1 | 2; category_name: string }>('companykey').gives({
    exists: some<boolean>(),
  }),
  'POST /createCategory': takes<{ category1_name: string; category2_name: string }>('companykey').gives({
    category1Id: some<number>(),
    category2Id: some<number>(),
  }),
  'PUT /updateCategory': takes<{
    category_level: 1 | 2
    category_id: number
    parent_id: number | null
    new_name: string
  }>('companykey'),
  'DELETE /deleteCategory': takes<{ category_level: 1 | 2; category_id: number }>('companykey', {
    sends: 'body',
  }),

  /** Every place that holds something. */
  'GET /getAllLocations': takes('companykey').gives({ data: list<string>() }),
  'GET /getProductsForLocation': takes<{ search: string }>('companykey').gives({
    data: list<PlacedItem>(),
  }),
  'POST /updateProductsBatch': takes<{ products: { id: number; location: string }[] }>('companykey'),
  'GET /getLocationStockCounts': takes('companykey').gives({
    data: record<Record<string, LocationStockSummary>>(),
  }),
  'GET /getDrawing': takes('companykey').gives({ data: maybe<StoredDrawing>() }),
  /** Replaces the whole plan. */
  'POST /saveDrawing': takes<WarehouseDrawing>('companykey'),
  'POST /uploadDrawingBackground': takes<{ image: File }>('companykey', { sends: 'form' }).gives({
    data: { url: some<string>() },
  }),
  'POST /deleteDrawingBackground': takes('companykey'),

  'GET /getSets': takes('companykey').gives({ data: list<ProductSet>() }),
  'POST /createSet': takes<{ name: string; categories: ProductSetItem[] }>('companykey').gives({
    data: some<ProductSet>(),
  }),
  'PUT /updateSet/:id': takes<{ name: string; categories: ProductSetItem[] }>('companykey'),
  'DELETE /deleteSet/:id': takes('companykey'),

  'GET /naver/searchImages': takes<{ query: string; display: number; start: number; sort: string }>().gives({
    data: { images: list<ImageSearchHit>() },
  }),
}

/** An item of the stock as a form, with its picture; what is not known goes as an empty text. */
export interface StockItemForm {
  [field: string]: string | number | File
}
