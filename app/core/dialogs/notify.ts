import { ref } from 'vue'
import { toast } from 'vue-sonner'
import { globalMessageSystem, type MessageType, type NewMessage } from './message-centre'
import { currentOperation } from '../http/operation'
import { redactNames } from '../text/redact-names'

interface ToastTime {
  /** Shown until the user closes it, as one line over the header. The message centre has the whole text. */
  stays?: boolean
  /** In milliseconds; default 3000. */
  duration?: number
}

interface NoticeOptions extends ToastTime {
  /** For the message centre. */
  details?: string
}

let markMounted: () => void
const mounted = new Promise<void>((resolve) => (markMounted = resolve))

/** The toaster of the toasts that stay. */
export const LASTING = 'lasting'

/** `AppRoot` mounts the toaster when `wanted` is set. */
export const toaster = {
  wanted: ref(false),
  onMounted: () => markMounted(),
  clear: () => void toast.dismiss(),
}

async function show(
  type: MessageType,
  title: string,
  text: string,
  { stays, duration }: ToastTime,
): Promise<void> {
  toaster.wanted.value = true
  await mounted
  toast[type](redactNames(title), {
    description: redactNames(text) || undefined,
    ...(stays ? { duration: Infinity, toasterId: LASTING } : { duration }),
  })
}
const toastOf =
  (type: MessageType) =>
  (title: string, text = '', { details, ...time }: NoticeOptions = {}) => {
    const { state } = currentOperation() ?? {}
    if (state === 'canceled') return
    void show(type, title, text, time)
    // The user works on something else, and may miss it.
    if (state === 'left') store({ type, title, text, details })
  }

/** Short messages at the top right, for what may go unread. */
export const $toast = {
  success: toastOf('success'),
  error: toastOf('error'),
  info: toastOf('info'),
  warning: toastOf('warning'),
}

function store(message: NewMessage): void {
  const operation = currentOperation()
  if (operation) operation.isTold = true
  try {
    globalMessageSystem.addMessage(message)
  } catch (error) {
    console.error('알림 센터 기록 실패:', (error as Error).message)
  }
}

/**
 * Reports the end of a background task by a toast and an entry in the message centre. Only the entry shows `details`.
 */
export function $notify(type: string, title: string, text = '', options: NoticeOptions = {}): void {
  const known = (Object.hasOwn($toast, type) ? type : 'info') as MessageType
  $toast[known](title, text, options)
  if (currentOperation()?.state !== 'left') store({ type: known, title, text, details: options.details })
}
