export type Failed = { success: false; error: string }
export type Answer<T = object> = ({ success: true } & T) | Failed

export interface IpcApiRequest {
  method: string
  url: string
  data?: unknown
  headers?: Record<string, string>
  timeout?: number
}
export type IpcApiResponse =
  | { success: true; data: unknown; status: number; headers: Record<string, string> }
  | { success: false; error: string; status?: number; data?: unknown }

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
export interface UploadRequest {
  type: string
  formData: Record<string, unknown>
  config: Record<string, unknown>
}

/** A question of the host that the page shows as a card. */
export interface ConfirmCardRequest {
  type?: string
  buttons: string[]
  defaultId?: number
  cancelId?: number
  title?: string
  message?: string
  detail?: string
  icon?: string
  versions?: { from: string; to: string }
}

export interface ConsoleLogEntry {
  timestamp: string
  level: string
  message: string
  data?: unknown
}

export interface PdfRequestOptions {
  [option: string]: unknown
}

export type KakaoLoginAnswer = { code: string } | { error: string } | { canceled: true }
export interface KakaoDeepLink {
  code?: string
  error?: string
}

/** A shop product page with what is to be ordered from it. */
export interface CatalogOrderItem {
  url: string
  quantity?: number
  option?: string
  [field: string]: unknown
}
