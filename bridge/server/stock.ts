import { accepts, list, optional, record, required } from './path'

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
  /** Loose pieces besides the boxes. */
  piece_quantity?: number | string
  /** The whole stock in pieces. */
  all_quantity?: number
  /** In pieces; 0 when not set. */
  safety?: number
  price?: number
  price2?: number
  price3?: number
  /** Some lists also contain the prices under these names. */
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
  /** Older names of `imageUrl`. */
  image?: string
  img?: string
  options?: Partial<Record<'bcode' | 'color' | 'size', string[]>>
  product_condition?: string
  productStatus?: number
}

/** A stock item or a set in product selection lists. */
export interface ListedItem extends StockItem {
  name?: string
  isSet?: boolean
  set_name?: string
  set_items?: { id?: number; category?: string; name?: string; quantity?: number; price?: number }[]
  total_price?: number
}

/** A product covered by the insurance. */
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
  /** URLs, or their list as JSON text. */
  detail_images?: string[] | string
  shop_price?: number | string | null
  list_price?: number | string | null
  source_price?: number | string | null
  /** Missing or 0: free. */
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

/** A first-level category with its subcategories. Items refer to categories by name. */
export interface ProductCategory {
  num: number
  name: string
  subcategories?: { num: number; name: string }[]
}

/** A line of a set. It has its own name and price and is not linked to the stock. */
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
  categories?: ProductSetItem[] | null
}

/** An image found on the web. */
export interface ImageSearchHit {
  id: string | number
  link: string
  thumbnail: string
  title: string
  sizewidth: number | string
  sizeheight: number | string
}

/** A diabetes consumable from the insurer's register, with the company's quantity and price. */
export interface RegisteredConsumable {
  productName: string
  productCode: string
  modelName: string
  makerName: string
  categoryName: string
  quantity: number
  price: number
}

/** The item of a scanned code: from the stock or a catalogue. */
export interface ScannedItem extends Omit<ListedItem, 'num' | 'target'> {
  num?: number | string
  target?: string
  b_product_id?: number
  stock_quantity?: number
  isCatalogItem?: boolean
  catalogNum?: number | string | null
  source?: string
}

/** Counts of an item: boxes or pieces, pieces per box, loose pieces, and the safety stock. */
export type ItemCount = 'quantity' | 'pieces_per_box' | 'piece_quantity' | 'safety'

/** A change of the stock, logged by the server. */
export interface StockLogEntry {
  /** "stock_out", "stock_adjustment"; other values mean incoming stock. */
  changeType?: string
  /** In pieces. */
  quantityChange?: number
  createdAt?: string
  changeReason?: string
  customerName?: string
  productName?: string
}

/** An item with its location. */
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

/** The stock at one location. */
export interface LocationStockSummary {
  /** In pieces. */
  stockCount: number
  itemCount: number
  items: { name: string; quantity: number }[]
}

/** An element of the floor plan. `rotation` is clockwise around the upper left corner. */
interface PlacedNode {
  id: string
  x: number
  y: number
  width: number
  height: number
  rotation: number
}
/** The background image; its URL is the drawing's `backgroundUrl`. */
export interface BackgroundNode extends PlacedNode {
  isBackground: true
}
export interface ShelfNode extends PlacedNode {
  isShelf: true
  shelfName: string
  rows: number
  cols: number
  /** The location in each cell: `{ '0_2': '가-3' }` is the third cell of the first row. */
  cellMap: Record<string, string>
}
export interface GenericNode extends PlacedNode {
  isGeneric: true
  genericType: string
  fillColor: string
  textContent?: string
}
/** A location outside of shelves. */
export interface LocationNode extends PlacedNode {
  location: string
  shapeType: string
}
export type DrawingNode = BackgroundNode | ShelfNode | GenericNode | LocationNode

/** The floor plan of the warehouse; `nodes` are ordered from bottom to top. */
export interface WarehouseDrawing {
  name: string
  canvasWidth: number
  canvasHeight: number
  nodes: DrawingNode[]
  backgroundUrl: string | null
}
/** The floor plan in responses. Older plans may lack fields. */
export interface StoredDrawing {
  canvas_width?: number | string | null
  canvas_height?: number | string | null
  nodes?: unknown
  background_url?: string | null
}

export const stockPaths = {
  'GET /getAllProducts': accepts<{ search: string }>('companykey').returns({
    data: { b_productlist: list<{ products?: ListedItem[] | null }>() },
  }),
  'GET /getNewProducts': accepts('companykey').returns({ data: list<ListedItem>() }),
  /** A plain list, or a list in `data` or `products`. */
  'GET /getProductsFromNest': accepts<{ search: string }>().returns(
    optional<InsuredItem[] | { data?: InsuredItem[]; products?: InsuredItem[] }>(),
  ),
  'POST /getProducts': accepts<{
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
  }>('companykey').returns({
    contentsList: list<ListedItem>(),
    totalPages: optional<number>(),
    totalItems: optional<number>(),
  }),
  /** Fields of an item that are missing in lists. */
  'POST /getProductsDetail': accepts<{ b_item_id: number }>('companykey').returns({
    safety: optional<number | string>(),
    productCondition: optional<string>(),
    piece_quantity: optional<number | string>(),
    hashtags: optional<string[] | string>(),
  }),
  /** Saves the item's description and, if there is one, a new image. Missing counts and prices stay unchanged. */
  'POST /updateProducts/:num': accepts<StockItemForm>('companykey', { sends: 'form' })
    .returns({
      imageError: optional<boolean>(),
      message: optional<string>(),
    })
    .edits(),
  /** Sets the current counts, one field at a time. */
  'POST /updateProductQuantities': accepts<{ productId: number } & Partial<Record<ItemCount, number>>>(
    'companykey',
  ).edits(),
  'POST /deleteProducts': accepts<{ productId: number }>('companykey'),
  'POST /deleteProductImage': accepts<{ productId: number; identifier: string | number }>(
    'companykey',
  ).returns({
    message: optional<string>(),
  }),
  /** 404: no item has this barcode. */
  'POST /searchProductByBarcode': accepts<{ barcode: string }>('companykey').returns({
    product: optional<{ num: number; name3?: string }>(),
  }),
  /** `force` replaces the item's barcode. */
  'POST /productCodeInsert': accepts<{ bcode: string; b_item_id: number; force: boolean }>('companykey')
    .returns({
      message: optional<string>(),
    })
    .overwrites(),
  'POST /productCodeDelete': accepts<{ bcode: string; b_item_id: number }>('companykey'),

  /** Items that have a safety stock, and those that ran out. */
  'GET /getSafetyStock': accepts<{ includeLinkedCompanies: true }>('companykey').returns({
    items: optional<ListedItem[]>(),
  }),
  'GET /getRecentStockLogs': accepts<{ limit: number }>('companykey').returns({
    data: {
      todaySummary: optional<Record<'inCount' | 'outCount' | 'adjustCount', number>>(),
      logs: optional<StockLogEntry[]>(),
    },
  }),
  'GET /getTotalStockValue': accepts('companykey').returns({
    data: record<Record<'totalValue' | 'totalProducts' | 'missingSupplyPrice', number>>(),
  }),
  'GET /getOxygenStatusSummary': accepts().returns({
    data: record<Record<'total' | 'available' | 'rented' | 'other', number>>(),
  }),
  'GET /productImageUrl': accepts<{ productId: number | string; code: string }>().returns({
    url: optional<string>(),
  }),
  /** `buyprice` is the sale price. */
  'POST /productPriceUpdate': accepts<{
    b_product_id: number
    buyprice: number
    rentprice: number
    supplyprice: number
    name2?: string
  }>(null, { successMessage: 'price update success' }).edits(),
  'POST /productTargetUpdate': accepts<{ productIds: number[]; target: ItemTarget }>(null, {
    successMessage: 'target update success',
  }).edits(),
  /** A refusal such as 409 gives the reason. The number of the new item is not returned. */
  'POST /registerProducts': accepts<StockItemForm>('companykey', { sends: 'form', status: 201 }),
  /** Items that are already in stock stay unchanged. */
  'POST /registerDiabetesNhisProducts': accepts<{ products: RegisteredConsumable[] }>('companykey').returns({
    message: optional<string>(),
  }),
  'POST /ProductCodeMapping': accepts<{ bcode: string }>('companykey').returns({
    data: optional<{ products?: ScannedItem[] } & ScannedItem>(),
  }),

  'POST /ColorTableGet': accepts().returns({ data: list<{ num: number; name: string }>() }),

  'GET /getNoninsuredCategories': accepts<{ source: string }>().returns({ data: list<string>() }),
  'POST /getNoninsuredProducts': accepts<{
    source: string
    search: string
    category: string
    page: number
  }>().returns({
    contentsList: list<CatalogItem>(),
    totalPages: optional<number>(),
    totalItems: optional<number>(),
  }),
  /** Comma-separated colours and sizes of an insured item. */
  'POST /orderupproductload': accepts<{ target?: string; number?: string | null }>(null, {
    site: 'brand',
  }).returns({
    result: optional<{ color?: string; size?: string }[]>(),
  }),

  'GET /getAllCategories': accepts('companykey').returns({ data: list<ProductCategory>() }),
  'GET /checkCategory': accepts<{ category_level: 1 | 2; category_name: string }>('companykey').returns({
    exists: required<boolean>(),
  }),
  'POST /createCategory': accepts<{ category1_name: string; category2_name: string }>('companykey').returns({
    category1Id: required<number>(),
    category2Id: required<number>(),
  }),
  'PUT /updateCategory': accepts<{
    category_level: 1 | 2
    category_id: number
    parent_id: number | null
    new_name: string
  }>('companykey').edits(),
  'DELETE /deleteCategory': accepts<{ category_level: 1 | 2; category_id: number }>('companykey', {
    sends: 'body',
  }),

  /** All locations that contain items. */
  'GET /getAllLocations': accepts('companykey').returns({ data: list<string>() }),
  'GET /getProductsForLocation': accepts<{ search: string }>('companykey').returns({
    data: list<PlacedItem>(),
  }),
  'POST /updateProductsBatch': accepts<{ products: { id: number; location: string }[] }>(
    'companykey',
  ).edits(),
  'GET /getLocationStockCounts': accepts('companykey').returns({
    data: record<Record<string, LocationStockSummary>>(),
  }),
  'GET /getDrawing': accepts('companykey').returns({ data: optional<StoredDrawing>() }),
  /** Replaces the whole plan. */
  'POST /saveDrawing': accepts<WarehouseDrawing>('companykey').edits(),
  'POST /uploadDrawingBackground': accepts<{ image: File }>('companykey', { sends: 'form' })
    .returns({
      data: { url: required<string>() },
    })
    .overwrites(),
  'POST /deleteDrawingBackground': accepts('companykey'),

  'GET /getSets': accepts('companykey').returns({ data: list<ProductSet>() }),
  'POST /createSet': accepts<{ name: string; categories: ProductSetItem[] }>('companykey').returns({
    data: required<ProductSet>(),
  }),
  'PUT /updateSet/:id': accepts<{ name: string; categories: ProductSetItem[] }>('companykey').edits(),
  'DELETE /deleteSet/:id': accepts('companykey'),

  'GET /naver/searchImages': accepts<{
    query: string
    display: number
    start: number
    sort: string
  }>().returns({
    data: { images: list<ImageSearchHit>() },
  }),
}

/** A stock item as a form, with its image. Unknown values are sent as "". */
export interface StockItemForm {
  [field: string]: string | number | File
}
