import { $dialog, showFailure } from '@/core'
import type { List } from '@/shell/ui'

interface Removal {
  title: string
  text: string
  /** Where it stands; read anew afterwards. */
  from: Pick<List, 'reload'>
  remove: () => Promise<unknown>
  /** Tells that it is gone, where there is more to say. */
  tell?: () => unknown
  /** Said where nobody knows why it was not done. */
  fault: string
}

/** Asks before something is deleted. */
export async function removeAsked({ from, remove, tell, fault, ...question }: Removal): Promise<void> {
  const answer = await $dialog.confirm({ kind: 'warning', ...question, ok: '삭제', danger: true })
  if (answer !== 'ok') return
  if (await done(remove, '삭제 실패', fault)) await (tell ?? (() => tellDone('삭제 완료')))()
  // After a refusal, too: a colleague may have deleted it.
  await from.reload()
}

/** Answers whether it was done; a failure is told. */
export async function done(act: () => Promise<unknown>, title: string, fault: string): Promise<boolean> {
  try {
    await act()
    return true
  } catch (error) {
    await showFailure(error, title, fault)
    return false
  }
}

export const tellDone = (title: string) => void $dialog.alert('success', title, undefined, { brief: true })
