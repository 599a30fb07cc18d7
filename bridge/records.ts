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
/** `status` is null when no answer came from the server. */
export type IpcApiResponse =
  | { success: true; data: unknown; status: number; headers: Record<string, string> }
  | { success: false; error: string; status?: number | null; data?: unknown }

/** One file inside an upload payload; `fileData` is a data address. */
export interface UploadFileEntry {
  isFile: true
  fileName: string
  fileType: string
  fileSize: number
  originalSize: number
  base64Size: number
  fileData: string
}
/** A form, its parts in the order in which they are sent; several may have one name. */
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

/** A question of the host that the page shows as a card, or a message box where it cannot. */
export interface ConfirmCardRequest {
  type: 'question' | 'info'
  /** Index 0 first. */
  buttons: string[]
  /** The button that has the focus at first. */
  defaultId: number
  /** The button that Escape chooses. */
  cancelId: number
  title: string
  message: string
  detail: string
  /** A question mark without one. */
  icon?: 'quit' | 'update'
  /** Only in the update question. */
  currentVersion?: string
  nextVersion?: string
}

/** A line of the host's console; the page shows it in its own. */
export interface ConsoleLogEntry {
  timestamp: string
  level: 'log' | 'info' | 'warn' | 'error'
  message: string
  data: unknown
}

interface PdfMargins {
  marginType: 'default' | 'none' | 'printableArea' | 'custom'
  /** Inches. */
  top?: number
  bottom?: number
  left?: number
  right?: number
}
export interface PdfRequestOptions {
  /** Paper name, "A4" unless given. */
  pageSize?: string
  /** Colours and images behind the text; only false leaves them out. */
  printBackground?: boolean
  landscape?: boolean
  margins?: PdfMargins
  /** Any preset leaves the margins to the document's own page rule. */
  marginsType?: number
  /** Addresses only: shrinks a document of several items (`itemCount`) onto one A4 page. */
  fitToSinglePage?: boolean
  itemCount?: number
}

export interface SavedFile {
  filePath: string
  /** The name that the file really got. */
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

/** A shop product page with what is to be ordered from it. One line per page and option. */
export interface CatalogOrderItem {
  url: string
  /** The product option as the catalogue names it. */
  option?: string
  name?: string
  /** 0 leaves the shop's own default. */
  quantity?: number
  /** A request for this product alone. */
  memo?: string
}
export interface CatalogCredentials {
  /** The shop that it is for: no other one may see the password. */
  site_id?: string
  login_id: string
  login_pw: string
}
/** Who orders and receives. */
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
/** An ordered line with what the shop's order list says about the same product. */
export interface MatchedDelivery extends Required<CatalogDelivery> {
  orderedName: string
  option: string
}
/** How far a purchase order came. The user always places and pays it in the shop's window. */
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
