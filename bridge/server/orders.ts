import type { DiabetesClaim } from './claims'
import { accepts, list, optional, record, required } from './path'

/** The types of products in an order. */
export interface OrderFlags {
  hasOxygenGenerator?: boolean
  hasDiabetesProduct?: boolean
  hasAssistanceProduct?: boolean
  hasRentalProduct?: boolean
}

/** The prescription that a diabetes order was entered with. */
export interface EnteredPrescription {
  prescriptionDate: string | null
  diabetesType: string
  insulinType: DiabetesClaim['insulin_type']
  diseaseCode: string
  doctorLicense: string
  specialistLicense: string
  purchaseDate: string | null
  useStartDate: string | null
  paymentDays: number
  bloodSugarCount: number
  insulinInjectionCount: number
  /** For continuous glucose sensors. */
  useCGM: boolean
}

/** An order in requests. Days are "YYYY-MM-DD", or null. */
export interface OrderRecord {
  orderdate: string | null
  name: string
  /** Distinguishes customers with the same name. */
  name_tag?: string
  /** 인정번호, or the resident number. */
  number: string
  resident?: string
  addressnum: string
  address: string
  addressdetail: string
  addressnum2: string
  address2: string
  address2detail: string
  email: string
  guardname: string
  guardtarget: string
  phone1: string
  phone2: string
  centername: string
  manager: string
  rental_start: string | null
  rental_end: string | null
  oxygen_start: string | null
  oxygen_end: string | null
  oxygen_first_start: string | null
  diabetes_start: string | null
  diabetes_end: string | null
  /** For diabetes orders: the prescription and the results of the calculation. */
  diabetesClaimInfo?: EnteredPrescription | null
  /** "" general, "o" oxygen, "d" diabetes, "a" assistive. */
  rental_type: string
  business?: string
  delivery_method: number
  delivery_status: number
  delivery_date: string | null
  delivery_time: number
  delivery_request?: string | null
  comment: string
  payment: string
  products: OrderLineRecord[]
  /** The staff member who enters it. */
  member_id: string
}

/** Further fields that can be changed in a stored order. */
export interface OrderChange extends Partial<OrderRecord> {
  oxygen_type?: string
  /** "YYYY-MM-DD HH:mm" */
  install_confirm_time?: string | null
  auto_send?: 0 | 1
}

/** An order line in requests. Lists in `options` have an entry for each unit, or one for the line. */
interface OrderLineRecord {
  id: number | string | null
  buyprice: number | null
  rentprice: number | null
  quantity: number
  selected_target?: string
  /** Number of the item in its product set. */
  set_item_id?: string | null
  options: { size: string[]; color: string[]; note: string[]; bcode: string[]; icode: (string | null)[] }
}

/** An item that is ordered in a larger quantity than is in stock. */
export interface StockWarning {
  productId: number | string
  productName?: string
  before?: number
  requested: number
  after: number
}

/** An order as stored, with its current state. */
export interface StoredOrder
  extends OrderFlags, Partial<Omit<OrderRecord, 'products' | 'comment' | 'payment'>> {
  num: number
  payment?: string | null
  diabetes_claim_info?: EnteredPrescription | null
  /** "YYYY-MM-DD HH:mm:ss" in Korea. */
  created_at?: string
  comment?: string | null
  rental_id?: number | null
  oxygen_type?: string | null
  /** 3 collected, 2 stopped. */
  rental_status?: number
  /** 5: deleted. */
  status?: number
  claim_display_status?: string
  is_canceled?: boolean
  cancel_date?: string | null
  cancel_reason?: string | null
  cancel_manager?: string | null
  auto_send?: number
  auto_send_message?: string | null
  install_hope_time?: string | null
  install_confirm_time?: string | null
  shop_order_number?: string | null
  logistics_order_number?: string | null
  cnum?: string | null
}

export interface OrderQuery {
  /** Pages begin with 1. */
  page?: number
  contentsSize?: number
  /** "YYYYMMDD" */
  sdate?: string
  edate?: string
  search?: string
  /** "oxygen", "diabetes", "assistance", "rental" or "normal". */
  orderType?: string
  /** The filters from here on accept several values, separated by commas. */
  delivery_status?: string
  delivery_method?: string
  name3?: string
  centerName?: string
  manager?: string
  phone1?: string
  barcode?: string
  sort_key?: string
  sort_dir?: 'asc' | 'desc'
}

/** An order in lists. Texts described as "list" are comma-separated, with one entry for each order line. */
export interface OrderListRow extends OrderFlags {
  /** The order's number; of a return or a repair, the number under which it is opened. */
  num: number
  /** The key sent with the order. Missing if the server does not store keys. */
  order_key?: string | null
  status?: number
  orderdate?: string
  /** The customer. */
  order_name?: string
  name_tag?: string
  name?: string
  /** 인정번호 */
  number?: string
  phone1?: string
  phone2?: string
  guardname?: string
  guardtarget?: string
  addressnum?: string
  address?: string
  addressdetail?: string
  addressnum2?: string
  address2?: string
  address2detail?: string
  /** The partner institution. */
  centername?: string
  manager?: string
  comment?: string
  delivery_method?: number | string | null
  delivery_status?: number | string | null
  delivery_request?: string
  install_hope_time?: string
  install_confirm_time?: string
  shop_order_number?: string
  logistics_order_number?: string
  target?: string
  rental_id?: number | string | null
  rental_start?: string
  rental_end?: string
  oxygen_first_start?: string
  oxygen_start?: string
  oxygen_end?: string
  is_canceled?: boolean
  cancel_date?: string
  cancel_reason?: string
  cancel_manager?: string
  /** Lists: the five name levels of own stock, then names of other sources. */
  b_name0?: string
  b_name1?: string
  b_name2?: string
  b_name3?: string
  b_name4?: string
  name2?: string
  hub_name1?: string
  catalog_name?: string
  /** List of supplier shops. */
  catalog_source?: string
  /** Lists. */
  bcode?: string
  product_bcode?: string
  size?: string
  note?: string
  item_quantities?: string
  quantity?: number
  total_quantity?: number
  returned_quantity?: number | string
  hasSetProduct?: boolean
  set_names?: string
  payment?: string
  /** The progress of the claim, as shown to the user. */
  claim_display_status?: string
  as_start_date?: string
  return_start_date?: string
}

/** A stored order line. The quantity of a collected one is negative. */
export interface StoredLine {
  /** The number of the line itself; its item has one of those below. */
  id: number
  b_product_id?: number | null
  product_id?: number | null
  hub_product_id?: number | null
  num?: number | string | null
  name?: string | null
  name0?: string | null
  name1?: string | null
  name2?: string | null
  name3?: string | null
  name4?: string | null
  code?: string
  bcode?: string
  icode?: string
  quantity: number
  piece_quantity?: number
  pieces_per_box?: number
  type?: string
  target?: string
  selected_target?: string | null
  buyprice?: number | null
  rentprice?: number | null
  supplyprice?: number | null
  price?: number | null
  price2?: number | null
  price3?: number | null
  /** Lists or comma-separated texts. */
  options?: Partial<Record<'bcode' | 'color' | 'size' | 'note' | 'icode', (string | null)[] | string>>
  color?: string
  size?: string
  company?: string | null
  tax?: string
  location?: string
  stock_quantity?: number
  safety?: number
  rental_id?: number | null
  isSetItem?: boolean
  product_set_id?: number | null
  set_item_id?: string | null
  set_name?: string | null
  set_items?: {
    id?: number
    num?: number
    category?: string
    name?: string
    quantity?: number
    price?: number
  }[]
  isCatalogItem?: boolean
  isHubProduct?: boolean
  catalogNum?: number | string | null
  catalog_product_id?: number | string | null
  catalogSource?: string
  catalogSourceUrl?: string
  catalogImageUrl?: string
  catalogShopPrice?: number
  catalogName?: string
  catalog_option?: string
  pitem?: string
  pname?: string
  pcode?: string
}

/** The numbers under which an item may be known. */
type ItemNumbers = Pick<StoredLine, 'b_product_id' | 'product_id' | 'hub_product_id'>

/** A payment of an order. Responses also contain the names in snake_case. */
export interface OrderPayment {
  id: number
  paymentType: string
  /** "YYYY-MM-DD" */
  paymentDate: string
  paymentAmount: number
  /** "대기", "미납" or "납부". */
  paymentStatus: string
  memo?: string | null
  created_at?: string
}

interface TrashedOrder {
  num: number
  order_name: string
  orderdate: string
  deleted_at: string
  /** Such as "구입". */
  order_type: string
  /** Comma-separated. */
  product_names: string
}

export const orderPaths = {
  'GET /orders': accepts<OrderQuery>('companykey').returns({
    orders: list<OrderListRow>(),
    currentPage: optional<number>(),
    totalPages: optional<number>(),
    totalOrders: optional<number>(),
    /** The first number counts the orders of all kinds. */
    status_cnt: optional<number[]>(),
  }),
  'GET /orderStatusCounts': accepts<{ sdate?: string; edate?: string }>('companykey').returns({
    status_cnt: list<number>(),
  }),
  'GET /orderDetail/:id': accepts().returns({ order: record<StoredOrder>(), products: list<StoredLine>() }),
  /** At most 100 orders. Deleted orders are left out. */
  'POST /orderDetailsBatch': accepts<{ orderIds: number[] }>().returns({
    data: list<{
      orderId: number
      order?: (StoredOrder & { memo?: string | null; total_amount?: number | string | null }) | null
      products?: StoredLine[] | null
    }>(),
  }),
  /**
   * Insufficient stock only causes warnings. 409: the shop order number already exists. If the `order_key` already
   * exists, the stored order is returned with `existing` and stays unchanged.
   */
  'POST /order': accepts<OrderRecord & { order_key?: string }>('companykey').returns({
    orderId: required<number>(),
    existing: optional<boolean>(),
    stockWarnings: optional<StockWarning[]>(),
  }),
  /** 409: another customer rents one of the units. */
  'PUT /order/:id': accepts<OrderChange>('companykey')
    .returns({
      stockWarnings: optional<StockWarning[]>(),
    })
    .edits(),
  /** Moves the order to the trash. */
  'DELETE /order/:id': accepts(),
  'PUT /order/:id/convertToOxygen': accepts().overwrites(),
  'PUT /order/:id/convertToRental': accepts().overwrites(),
  'POST /separateClaim': accepts<{ oxygenDataId: number; productIds: ItemNumbers[] }>('companykey').returns({
    message: optional<string>(),
    data: optional<{ narrowedClaimCount?: number; keptPendingCombinedCount?: number; message?: string }>(),
  }),
  'POST /mergeOrders': accepts<{ targetOrderId: number; sourceOrderIds: number[] }>('companykey').returns({
    message: optional<string>(),
    data: optional<{
      removedDuplicateClaimCount?: number
      keptOverlapClaimCount?: number
      message?: string
    }>(),
  }),
  'GET /getPaymentHistory/:orderId': accepts().returns({ data: list<OrderPayment>() }),

  'GET /orderTrash': accepts('companykey').returns({
    data: list<TrashedOrder>(),
    trashCount: optional<number>(),
  }),
  'PUT /orderRestore/:id': accepts().overwrites(),
  'DELETE /orderPermanent/:id': accepts(),
}
