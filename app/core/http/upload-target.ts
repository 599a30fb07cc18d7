/** Forms for the host's upload service, which knows where they belong; all others go to the address that the page names. */
const posted = [
  '/documents/upload',
  '/files/upload',
  '/attachments/upload',
  'orderImageUpload',
  'uploadExcel',
  'uploadRecipientFile',
]

export interface UploadTarget {
  /** By which the host knows the path. */
  type: string
  config: Record<string, unknown>
}

/** What the host's upload service needs to know besides the form; null where the page sends it. */
export function uploadTarget(url: string, form: FormData): UploadTarget | null {
  if (!posted.some((path) => url.includes(path))) return null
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
