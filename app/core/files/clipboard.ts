import { mayExport } from './save-file'

/** Resolves to false for the demo login; rejects if copying fails. */
export async function copyText(text: string): Promise<boolean> {
  if (!mayExport()) return false
  if (isSecureContext && navigator.clipboard) return navigator.clipboard.writeText(text).then(() => true)
  // Without a secure connection, the browser copies only a selection.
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
