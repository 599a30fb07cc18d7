import { cleanPart, cleanText } from '@bridge/imports/clean-text'
import { formatPhoneNumber } from './format'

const GAP = '[\\s.-]*'
const PHONE = new RegExp(`^\\(?0\\d{1,2}\\)?${GAP}\\d{3,4}${GAP}\\d{4}$`)

/** "+82 10-1234-5678" → "010-1234-5678"; null for texts that are no phone number or need no change. */
function phoneOf(text: string): string | null {
  if (/^[\d\s-]*$/.test(text)) return null
  const domestic = text.replace(/^\(?\+82\)?[\s-]*(\(0\)|0)?/, '0')
  return PHONE.test(domestic) ? formatPhoneNumber(domestic) : null
}

/** What a field receives. Phone numbers get the program's own format, which searches and messages need. */
export const fieldText = (pasted: string, fillsField = true): string =>
  phoneOf(cleanText(pasted)) ?? (fillsField ? cleanText(pasted) : cleanPart(pasted))

type TextField = HTMLInputElement | HTMLTextAreaElement

function isFilledBy({ target }: ClipboardEvent): boolean {
  const { value, selectionStart, selectionEnd, textContent } = target as TextField
  const selected = value === undefined ? String(getSelection()).length : selectionEnd! - selectionStart!
  return selected >= (value ?? textContent).length
}

/** Cleans pasted text before the field reads it. */
export function cleanPastedText(): void {
  addEventListener('paste', (event) => {
    const field = event.target as TextField
    const isText = field.matches?.('input:not([type=password]), textarea, [contenteditable=plaintext-only]')
    if (event.defaultPrevented || !isText) return
    const pasted = event.clipboardData?.getData('text') ?? ''
    const text = fieldText(pasted, isFilledBy(event))
    // The user can undo this, unlike a change of `value`.
    if (text !== pasted && document.execCommand('insertText', false, text)) event.preventDefault()
  })
}
