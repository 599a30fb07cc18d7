import { mayExport } from './save-file'

/** Puts a text on the system's clipboard; rejects when that fails, and answers false when this user may take none. */
export async function copyText(text: string): Promise<boolean> {
  if (!mayExport()) return false
  if (isSecureContext && navigator.clipboard) return navigator.clipboard.writeText(text).then(() => true)
  // A page without a secure connection can only copy what is selected in it.
  const field = document.createElement('textarea')
  field.value = text
  field.style.cssText = 'position: fixed; opacity: 0'
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  if (!copied) throw new Error('The browser refused to copy')
  return true
}
