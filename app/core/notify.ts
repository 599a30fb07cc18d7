import { ref } from 'vue'
import { toast } from 'vue-sonner'
import { globalMessageSystem, type MessageType } from './message-centre'

export interface ToastOptions {
  description?: string
  /** Milliseconds; 3000 when none is given. */
  duration?: number
}

let standing: () => void
const stands = new Promise<void>((resolve) => (standing = resolve))

/** The page's root mounts the toaster as soon as it is wanted. */
export const toaster = {
  wanted: ref(false),
  stands: () => standing(),
  clear: () => void toast.dismiss(),
}

async function show(type: MessageType, title: string, options: ToastOptions = {}): Promise<void> {
  toaster.wanted.value = true
  await stands
  toast[type](title, options)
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
