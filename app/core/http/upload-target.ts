/** Forms for these paths are sent by the host's upload service, which knows their URL. */
const SERVICE_PATHS = [
  '/documents/upload',
  '/files/upload',
  '/attachments/upload',
  'orderImageUpload',
  'uploadExcel',
  'uploadRecipientFile',
]

export interface UploadTarget {
  /** The upload service chooses the URL by this type. */
  type: string
  config: Record<string, unknown>
}

/** Parameters for the host's upload service; null for forms that are sent to `url`. */
export function uploadTarget(url: string, form: FormData): UploadTarget | null {
  if (!SERVICE_PATHS.some((path) => url.includes(path))) return null
  if (url.includes('orderImageUpload')) {
    const orderId = url.split(/[?#]/)[0].replace(/\/$/, '').split('/').pop()
    return { type: 'orderImages', config: { orderId } }
  }
  if (url.includes('uploadRecipientFile')) {
    const [recipientId, recipientName] = [form.get('recipientId'), form.get('recipientName')]
    return { type: 'recipientFiles', config: { recipientId, recipientName } }
  }
  return { type: 'documents', config: {} }
}
