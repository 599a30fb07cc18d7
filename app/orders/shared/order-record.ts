/** How an order travels between the order screens and the central server. */

/** Own stock has item numbers from here on; smaller ones belong to the insured product list. */
export const OWN_STOCK_MIN_ID = 1_000_000
/** Lines picked from a supplier shop's catalogue have numbers from here on. */
export const CATALOG_MIN_ID = 10_000_000
/** Lines below it keep a barcode, colour, size and note for every unit; the others one for the whole line. */
export const PER_UNIT_ID_LIMIT = 100_000

/** "" a general order, "o" oxygen concentrator, "d" diabetes consumables, "a" assistive device. */
export type RentalType = '' | 'o' | 'd' | 'a'
export type Trade = '구입' | '대여'

/** An order line as screens hold and edit it: the picked item's own fields plus these. */
export interface OrderLineDraft {
  num?: number | string | null
  id?: number | string | null
  b_product_id?: number | string | null
  code?: string
  bcode?: string
  icode?: string
  name?: string
  name0?: string
  name1?: string
  name2?: string
  name3?: string
  name4?: string
  /** What the item may be ordered as: "구입", "대여" or "구입 또는 대여". */
  target?: string
  selected_target?: string
  rental_id?: number | string | null
  price?: number | null
  price2?: number | null
  price3?: number | null
  buyprice?: number | null
  rentprice?: number | null
  supplyprice?: number | null
  unitprice?: number | null
  originalBuyPrice?: number
  originalRentPrice?: number
  originalUnitPrice?: number
  setBuyprice?: number
  setRentprice?: number
  setUnitprice?: number
  quantity: number
  /** "박스" or "낱개". */
  type?: string
  pieces_per_box?: number | string
  piece_quantity?: number | string
  barcodes: string[]
  colors: string[]
  sizes: string[]
  notes: string[]
  colorOptions?: string[]
  sizeOptions?: string[]
  options?: Partial<Record<'bcode' | 'color' | 'size' | 'note', string[]>>
  stock_quantity?: number
  location?: string
  safety?: number
  company?: string
  tax?: string
  isSetItem?: boolean
  product_set_id?: number | string | null
  set_name?: string
  set_item_id?: number | string | null
  set_items?: SetItem[]
  isCatalogItem?: boolean
  catalogNum?: number | string | null
  catalog_product_id?: number | string | null
  source?: string
  source_url?: string
  main_image_url?: string
  option?: string
  optionList?: string[]
  pitem?: string
  pname?: string
  pcode?: string
  selected?: boolean
  expanded?: boolean
  isEditingPrice?: boolean
  _fromRecipient?: boolean
  _fromPrevOrder?: boolean
  [field: string]: unknown
}

export interface SetItem {
  id?: number | string
  num?: number | string
  category?: string
  name?: string
  [field: string]: unknown
}

export interface OrderLine {
  id: number | string | null
  buyprice: number | null
  rentprice: number | null
  quantity: number
  selected_target: string | undefined
  product_set_id: number | string | null
  isSetItem: boolean
  price: number | null | undefined
  set_item_id: string | null
  options: { size: string[]; color: string[]; note: string[]; bcode: string[]; icode: (string | null)[] }
  [field: string]: unknown
}

export interface StockWarning {
  productId: number | string
  productName?: string
  before?: number
  requested: number
  after: number
}

/** A number out of whatever a record holds; 0 when it is none. */
export const numberOf = (value: unknown): number => {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** The whole number at the beginning of a text, as people type it ("1,2a" is 1); 0 when there is none. */
export const wholeNumber = (value: unknown): number => Number.parseInt(String(value ?? ''), 10) || 0

/** A value as trimmed text; nothing is the empty text. */
export const textOf = (value: unknown): string => String(value ?? '').trim()
