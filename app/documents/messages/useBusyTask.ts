import { ref } from 'vue'
import { $dialog, failureReason, isOutcomeUnknown, isReported, type BusyDialog, type HttpError } from '@/core'

/** Runs one task at a time with a progress dialog, and reports its failure. */
export function useBusyTask() {
  const isBusy = ref(false)

  /** `failed` is the title after a failure, `fault` the text if the error has none. */
  async function runTask(
    progressTitle: string,
    failed: string | (() => string),
    fault: string,
    work: (update: BusyDialog['update']) => Promise<unknown>,
  ): Promise<void> {
    if (isBusy.value) return
    isBusy.value = true
    const progress = $dialog.busy(progressTitle)
    try {
      await work(progress.update)
    } catch (error) {
      progress.close()
      if (isReported(error)) return
      const title = typeof failed === 'string' ? failed : failed()
      console.error(`${title}:`, (error as Error).message)
      const text = failureReason(error, fault) + (isMaybeSent(error) ? `\n${MAYBE_SENT_TEXT}` : '')
      await $dialog.alert('error', title, text)
    } finally {
      progress.close()
      isBusy.value = false
    }
  }
  return { isBusy, runTask }
}

export const MAYBE_SENT_TEXT =
  '이미 전송되었을 수 있습니다. 발송내역을 확인해주세요. 같은 내용을 다시 발송해도 두 번 가지 않습니다.'
/** A request to the relay has no response, so it may have been executed. */
export function isMaybeSent(error: unknown): boolean {
  const { url, method } = (error as Partial<HttpError>).config ?? {}
  return Boolean(url?.includes('/popbill/')) && method !== 'get' && isOutcomeUnknown(error)
}
