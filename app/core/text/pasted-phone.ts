import { formatPhoneNumber } from './format'

const GAP = '[\\s.\\u2010-\\u2015-]*'
const PHONE = new RegExp(`^\\(?0\\d{1,2}\\)?${GAP}\\d{3,4}${GAP}\\d{4}$`)

/** "+82 10-1234-5678" → "010-1234-5678"; null for texts that are no phone number or need no change. */
export function phoneOf(pasted: string): string | null {
  const text = pasted.trim()
  if (/^[\d\s-]*$/.test(text)) return null
  const domestic = text.replace(/^\(?\+82\)?[\s-]*(\(0\)|0)?/, '0')
  return PHONE.test(domestic) ? formatPhoneNumber(domestic) : null
}

/** Reformats pasted phone numbers: searches and messages only work with the program's own format. */
export function normalizePastedPhones(): void {
  addEventListener('paste', (event) => {
    const { target, clipboardData, defaultPrevented } = event
    if (defaultPrevented || !(target instanceof HTMLInputElement) || target.type === 'password') return
    const phone = phoneOf(clipboardData?.getData('text') ?? '')
    // The user can undo this, unlike a change of `value`.
    if (phone && document.execCommand('insertText', false, phone)) event.preventDefault()
  })
}
