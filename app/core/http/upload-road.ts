/** Multipart forms that the page sends to the server itself, in the desktop program too. */
const direct = [
  '/popbill/fax/sendFax',
  '/popbill/mms/sendMMS',
  '/registerClient',
  '/announcements',
  '/registerProducts',
  '/updateProducts',
  '/uploadDrawingBackground',
  '/thebill/uploadAgreement',
  '/comment/',
  'AnalyzePrescription',
]
/** Forms whose files the host posts. */
const bridge = [
  '/documents/upload',
  '/files/upload',
  '/attachments/upload',
  'orderImageUpload',
  'uploadExcel',
  'uploadRecipientFile',
]

/** How a form leaves the desktop program: straight, through the host's upload service, or as a plain record. */
export function uploadRoad(url: string): 'direct' | 'bridge' | 'json' {
  if (direct.some((path) => url.includes(path))) return 'direct'
  return bridge.some((path) => url.includes(path)) ? 'bridge' : 'json'
}

/** What the host's upload service needs to know besides the form. */
export function uploadTarget(
  url: string,
  form: Record<string, unknown>,
): { type: string; config: Record<string, unknown> } {
  if (url.includes('orderImageUpload')) {
    const orderId = url.split(/[?#]/)[0].replace(/\/$/, '').split('/').pop()
    return { type: 'orderImages', config: { orderId } }
  }
  if (url.includes('uploadRecipientFile')) {
    const { recipientId, recipientName } = form
    return { type: 'recipientFiles', config: { recipientId, recipientName } }
  }
  return { type: 'documents', config: {} }
}
