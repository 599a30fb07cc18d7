import { $notify, $toast } from '@/core'

interface Options {
  /** Duration of the toast in milliseconds. */
  timer?: number
  /** False: shows a toast, but adds nothing to the message centre. */
  record?: boolean
  /** Long text for the message centre. */
  details?: string
}
type Kind = 'success' | 'error' | 'warning' | 'info'

export function showNotification(
  kind: Kind,
  title: string,
  text = '',
  { timer: duration, record = true, details }: Options = {},
): void {
  if (record) $notify(kind, title, text, { duration, details })
  else $toast[kind](title, text, { duration })
}

export const showSuccessNotification = (title: string, text?: string, options?: Options) =>
  showNotification('success', title, text, options)
export const showErrorNotification = (title: string, text?: string, options?: Options) =>
  showNotification('error', title, text, { timer: 5000, ...options })
export const showWarningNotification = (title: string, text?: string, options?: Options) =>
  showNotification('warning', title, text, options)
export const showInfoNotification = (title: string, text?: string, options?: Options) =>
  showNotification('info', title, text, { record: false, ...options })
