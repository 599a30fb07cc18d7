import { $dialog, isReported } from '@/core'

/** Tells in one dialog what stopped an operation before its end, unless the user knows already. */
export async function untilFault(fault: string, operation: () => Promise<unknown>): Promise<void> {
  try {
    await operation()
  } catch (error) {
    if (isReported(error)) return
    console.error(fault, (error as Error).message)
    await $dialog.alert('error', '오류', fault)
  }
}

/** Nobody can touch the page while something runs. */
export async function whileBusy<T>(title: string, text: string, work: () => Promise<T>): Promise<T> {
  const notice = $dialog.busy(title, text)
  try {
    return await work()
  } finally {
    notice.close()
  }
}
