import type { ShopKey } from './crawl'

export type Failed = { success: false; error: string }
export type Answer<T = object> = ({ success: true } & T) | Failed

export interface IpcApiRequest {
  method: string
  url: string
  /** Sent as JSON; `FormParts` as a form. */
  data?: unknown
  headers?: Record<string, string>
  timeout?: number
}
/** `status` is null if the server did not respond. */
export type IpcApiResponse =
  | { success: true; data: unknown; status: number; headers: Record<string, string> }
  | { success: false; error: string; status?: number | null; data?: unknown }

/** A file in an upload; `fileData` is a data URL. */
export interface UploadFileEntry {
  isFile: true
  fileName: string
  fileType: string
  fileSize: number
  originalSize: number
  base64Size: number
  fileData: string
}
/** The parts of a form in the order in which they are sent. Names may repeat. */
export interface FormParts {
  formParts: [name: string, value: string | UploadFileEntry][]
}
export interface UploadRequest {
  /** Chooses the server's path: "orderImages", "stock", "recipients" ... */
  type: string
  /** Text fields and files, in the order in which they are sent. */
  formData: Record<string, unknown>
  config?: { token?: string; orderId?: string | number; id?: string | number; [more: string]: unknown }
}

/** A question of the host. The page shows it as a card; otherwise the host shows a message box. */
export interface ConfirmCardRequest {
  type: 'question' | 'info'
  /** The answer is the index of a button. */
  buttons: string[]
  /** The button with the initial focus. */
  defaultId: number
  /** The button that Escape chooses. */
  cancelId: number
  title: string
  message: string
  detail: string
  /** Default: a question mark. */
  icon?: 'quit' | 'update'
  /** Only in the update question. */
  currentVersion?: string
  nextVersion?: string
}

/** A line of the host's console, repeated in the page's console. */
export interface ConsoleLogEntry {
  timestamp: string
  level: 'log' | 'info' | 'warn' | 'error'
  message: string
  data: unknown
}

interface PdfMargins {
  marginType: 'default' | 'none' | 'printableArea' | 'custom'
  /** In inches. */
  top?: number
  bottom?: number
  left?: number
  right?: number
}
export interface PdfRequestOptions {
  /** Paper name; default "A4". */
  pageSize?: string
  /** Prints background colours and images; default true. */
  printBackground?: boolean
  landscape?: boolean
  margins?: PdfMargins
  /** Any value leaves the margins to the document's `@page` rule. */
  marginsType?: number
  /** Only for `urlToPDF`: scales a document with `itemCount` items down to one A4 page. */
  fitToSinglePage?: boolean
  itemCount?: number
}

export interface SavedFile {
  filePath: string
  /** The actual name, which may differ from the requested one. */
  fileName: string
}

/** A release that is newer than the running program. */
export interface UpdateInfo {
  version: string
  releaseName: string
  releaseDate: string
}

export type KakaoLoginAnswer = { code: string } | { error: string } | { canceled: true }
export interface KakaoDeepLink {
  code: string | null
  error: string | null
}

/** A product page of a shop with the order for it. One item per page and option. */
export interface CatalogOrderItem {
  url: string
  /** The product option as the catalogue names it. */
  option?: string
  name?: string
  /** 0 keeps the shop's default. */
  quantity?: number
  /** A request for this product only. */
  memo?: string
}
export interface CatalogCredentials {
  /** The shop of this login. No other shop may receive the password. */
  site_id?: string
  login_id: string
  login_pw: string
}
/** The person who orders and receives the goods. */
export interface CatalogOrderer {
  name?: string
  phone?: string
  email?: string
  zip?: string
  addr1?: string
  addr2?: string
}
/** One product row of a shop's order list. */
export interface CatalogDelivery {
  goodsNo?: string
  productName: string
  invoiceCompanySno?: string
  invoiceNo: string
  courier: string
  status: string
  trackingLink: string
}
/** An ordered item with the matching row of the shop's order list. */
export interface MatchedDelivery extends Required<CatalogDelivery> {
  orderedName: string
  option: string
}
/** The progress of a purchase order. The user always submits and pays it in the shop's window. */
export interface CatalogOrderResult {
  site: ShopKey | null
  loggedIn: boolean
  /** The order form of a single product is open and filled in. */
  buyNowClicked: boolean
  cartCount: number
  simpleOrderCount: number
  movedToMypage: boolean
  movedToOrderInquiry: boolean
  deliveries: CatalogDelivery[]
  matchedDeliveries: MatchedDelivery[]
  productCount: number
  message: string
  /** What the user must still do by hand, such as a product that did not reach the cart. */
  warning?: string
}
/** The automation could not start; the product page is open in the system's browser. */
export interface CatalogFallback {
  message: string
  fallback: true
}
export type CatalogDepositResult =
  | { success: true; loggedIn: true; deposit: string; message: string }
  | { success: false; loggedIn?: boolean; error: string }
