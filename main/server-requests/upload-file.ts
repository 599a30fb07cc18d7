import type { IpcApiResponse, UploadRequest } from '@bridge'
import { apiBase } from '../central-server'
import { handle } from '../channels'
import { buildForm } from './form'
import { failureRecord, request } from './http'

const DOCUMENTS = '/documents/upload'
const FILE_TIMEOUT = 60_000
/** The server imports the whole workbook before it responds. */
const WORKBOOK_TIMEOUT = 300_000

const filePaths: Record<string, string> = {
  companyImage: '/uploadCompanyImage',
  assistiveDocument: '/uploadAssistiveDocument',
  businessLicense: '/registerClient',
}
const workbookPaths: Record<string, string> = {
  stock: '/uploadStockExcel',
  recipients: '/uploadRecipientsExcel',
  company: '/uploadCompanyExcel',
  order: '/uploadOrderExcel',
  oxygen: '/uploadOxygenExcel',
  oxygenHistory: '/migrateOxygenHistory',
  excel: DOCUMENTS,
}

/** Path below the server's base URL, and timeout. */
function uploadTarget(type: string, config: UploadRequest['config'] = {}) {
  if (type === 'orderImages') {
    const order = config.orderId ?? config.id
    if (!order) throw new Error('주문 ID가 필요합니다.')
    return { path: `/orderImageUpload/${encodeURIComponent(String(order))}`, timeout: FILE_TIMEOUT }
  }
  if (Object.hasOwn(workbookPaths, type)) return { path: workbookPaths[type], timeout: WORKBOOK_TIMEOUT }
  return { path: Object.hasOwn(filePaths, type) ? filePaths[type] : DOCUMENTS, timeout: FILE_TIMEOUT }
}

async function uploadFile({ type, formData, config = {} }: UploadRequest): Promise<IpcApiResponse> {
  try {
    const { path, timeout } = uploadTarget(type, config)
    const headers: Record<string, string> = config.token ? { Authorization: `Bearer ${config.token}` } : {}
    const asJson = type === 'excel'
    if (asJson) headers['Content-Type'] = 'application/json'
    const answer = await request(apiBase() + path, {
      method: 'POST',
      headers,
      body: asJson ? JSON.stringify(formData) : buildForm(Object.entries(formData)),
      timeout,
    })
    return { success: true, ...answer }
  } catch (error) {
    return failureRecord(error)
  }
}

export function registerUploadFile() {
  handle('upload-file', uploadFile)
}
