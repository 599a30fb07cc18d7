import { $dialog, showFailure } from '@/core'
import type { List } from '@/shell/ui'

interface Removal {
  title: string
  text: string
  /** Reloaded afterwards. */
  list: Pick<List, 'reload'>
  remove: () => Promise<unknown>
  /** Replaces the usual success message. */
  showDeleted?: () => unknown
  /** Message for a failure without a known reason. */
  failed: string
}

export async function confirmAndDelete(removal: Removal): Promise<void> {
  const { list, remove, showDeleted = () => showSuccess('삭제 완료'), failed, ...question } = removal
  const answer = await $dialog.confirm({ kind: 'warning', ...question, ok: '삭제', danger: true })
  if (answer !== 'ok') return
  if (await attempt(remove, '삭제 실패', failed)) await showDeleted()
  // After a refusal, too: a colleague may have deleted it.
  await list.reload()
}

/** Returns whether the action succeeded. Reports a failure. */
export async function attempt(act: () => Promise<unknown>, title: string, failed: string): Promise<boolean> {
  try {
    await act()
    return true
  } catch (error) {
    await showFailure(error, title, failed)
    return false
  }
}

export const showSuccess = (title: string) => void $dialog.alert('success', title, undefined, { brief: true })
