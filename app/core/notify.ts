import { ref } from 'vue'
import { toast } from 'vue-sonner'
import { globalMessageSystem, type MessageType } from './message-centre'
import { redactNames } from './redact-names'

interface Lasting {
  /** Until the user closes it, for what nobody may be at the screen to see. */
  stays?: boolean
  /** Milliseconds, where three seconds are not right. */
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

async function show(
  type: MessageType,
  title: string,
  text: string,
  { stays, duration }: Lasting,
): Promise<void> {
  toaster.wanted.value = true
  await stands
  toast[type](redactNames(title), {
    description: redactNames(text) || undefined,
    duration: stays ? Infinity : duration,
  })
}
const say =
  (type: MessageType) =>
  (title: string, text = '', lasting: Lasting = {}) =>
    void show(type, title, text, lasting)

/** A word in passing, at the top right: nothing is lost when nobody reads it. */
export const $toast = {
  success: say('success'),
  error: say('error'),
  info: say('info'),
  warning: say('warning'),
}

/**
 * The end of what ran while the user did something else: a toast, and an entry in the message centre to read again later,
 * with details for which a toast has no room.
 */
export function $notify(
  type: string,
  title: string,
  text = '',
  { details, ...lasting }: Lasting & { details?: string } = {},
): void {
  const known = (Object.hasOwn($toast, type) ? type : 'info') as MessageType
  $toast[known](title, text, lasting)
  try {
    globalMessageSystem.addMessage({ type: known, title, text, details })
  } catch (error) {
    console.error('알림 센터 기록 실패:', (error as Error).message)
  }
}
