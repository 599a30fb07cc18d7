import { $notify, $toast } from '@/core'

interface Options {
  /** Duration of the toast in milliseconds. */
  timer?: number
  /** Long text for the message centre. */
  details?: string
}

export const showNotification = (
  kind: 'success' | 'error' | 'warning',
  title: string,
  text = '',
  { timer: duration, details }: Options = {},
): void => $notify(kind, title, text, { duration, details })

export const showSuccessNotification = (title: string, text?: string, options?: Options) =>
  showNotification('success', title, text, options)
export const showErrorNotification = (title: string, text?: string, options?: Options) =>
  showNotification('error', title, text, { timer: 5000, ...options })
export const showWarningNotification = (title: string, text?: string, options?: Options) =>
  showNotification('warning', title, text, options)
/** Shows a toast, but adds nothing to the message centre. */
export const showInfoNotification = (title: string, text?: string) => $toast.info(title, text)
