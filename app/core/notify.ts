import { ref } from 'vue'
import { globalMessageSystem, type MessageType } from './message-centre'

export interface ToastOptions {
  description?: string
  /** Milliseconds; 3000 when none is given. */
  duration?: number
}

let standing: () => void
const stands = new Promise<void>((resolve) => (standing = resolve))

/** The toaster loads with the first toast; the page's root mounts it as soon as it is wanted. */
export const toaster = {
  wanted: ref(false),
  stands: () => standing(),
  async clear() {
    if (toaster.wanted.value) (await import('vue-sonner')).toast.dismiss()
  },
}

async function show(type: MessageType, title: string, options: ToastOptions = {}): Promise<void> {
  try {
    toaster.wanted.value = true
    const [{ toast }] = await Promise.all([import('vue-sonner'), stands])
    toast[type](title, options)
  } catch (error) {
    console.error('토스트 표시 실패:', (error as Error).message)
  }
}

/** Short notices at the top right. */
export const $toast = {
  success: (title: string, options?: ToastOptions) => void show('success', title, options),
  error: (title: string, options?: ToastOptions) => void show('error', title, options),
  info: (title: string, options?: ToastOptions) => void show('info', title, options),
  warning: (title: string, options?: ToastOptions) => void show('warning', title, options),
}

const types: string[] = ['success', 'error', 'info', 'warning']

/** A toast, and an entry in the message centre to read again later. */
export function $notify(type: string, title: string, text = ''): void {
  const known = (types.includes(type) ? type : 'info') as MessageType
  $toast[known](title, text ? { description: text } : {})
  try {
    globalMessageSystem.addMessage({ type: known, title, text })
  } catch (error) {
    console.error('알림 센터 기록 실패:', (error as Error).message)
  }
}
