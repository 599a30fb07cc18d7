import { formatPhoneNumber } from './format'

const GAP = '[\\s.\\u2010-\\u2015-]*'
const PHONE = new RegExp(`^\\(?0\\d{1,2}\\)?${GAP}\\d{3,4}${GAP}\\d{4}$`)

/** "+82 10-1234-5678" and "(02) 123.4567" as the program writes them; null for whatever else, also for plain digits. */
export function phoneOf(pasted: string): string | null {
  const text = pasted.trim()
  if (/^[\d\s-]*$/.test(text)) return null
  const domestic = text.replace(/^\(?\+82\)?[\s-]*(\(0\)|0)?/, '0')
  return PHONE.test(domestic) ? formatPhoneNumber(domestic) : null
}

/**
 * Telephone numbers are pasted as address books, chats and forms write them. Stored like that, nobody finds them again and
 * no message goes there.
 */
export function normalizePastedPhones(): void {
  addEventListener('paste', (event) => {
    const { target, clipboardData, defaultPrevented } = event
    if (defaultPrevented || !(target instanceof HTMLInputElement) || target.type === 'password') return
    const phone = phoneOf(clipboardData?.getData('text') ?? '')
    // Unlike a value that is set, this can be undone.
    if (phone && document.execCommand('insertText', false, phone)) event.preventDefault()
  })
}
