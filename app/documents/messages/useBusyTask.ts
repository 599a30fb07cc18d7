import { ref } from 'vue'
import { $dialog, failureReason, isOutcomeUnknown, isReported, type BusyDialog, type HttpError } from '@/core'

/** One thing at a time, under a notice that tells how far it is; what stops it is told once. */
export function useBusyTask() {
  const isBusy = ref(false)

  /** `failed` is the title when it is stopped, `fault` the reason where nobody says one. */
  async function working(
    doing: string,
    failed: string | (() => string),
    fault: string,
    work: (tell: BusyDialog['update']) => Promise<unknown>,
  ): Promise<void> {
    if (isBusy.value) return
    isBusy.value = true
    const notice = $dialog.busy(doing)
    try {
      await work(notice.update)
    } catch (error) {
      notice.close()
      if (isReported(error)) return
      const title = typeof failed === 'string' ? failed : failed()
      console.error(`${title}:`, (error as Error).message)
      const text = failureReason(error, fault) + (isMaybeSent(error) ? `\n${MAYBE_SENT_TEXT}` : '')
      await $dialog.alert('error', title, text)
    } finally {
      notice.close()
      isBusy.value = false
    }
  }
  return { isBusy, working }
}

export const MAYBE_SENT_TEXT =
  '이미 전송되었을 수 있습니다. 발송내역을 확인해주세요. 같은 내용을 다시 발송해도 두 번 가지 않습니다.'
/** Something was sent to the relay, and nobody knows whether it arrived. */
export function isMaybeSent(error: unknown): boolean {
  const { url, method } = (error as Partial<HttpError>).config ?? {}
  return Boolean(url?.includes('/popbill/')) && method !== 'get' && isOutcomeUnknown(error)
}
