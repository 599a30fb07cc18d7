import { $dialog, tellFailure } from '@/core'

interface Removal {
  title: string
  text: string
  html?: string
  remove: () => Promise<unknown>
  /** Said where nobody knows why it was not done. */
  fault: string
}

/** Asks before something is deleted; answers whether it is gone. */
export async function removeAsked({ remove, fault, ...question }: Removal): Promise<boolean> {
  const answer = await $dialog.confirm({ kind: 'warning', ...question, ok: '삭제', danger: true })
  if (answer !== 'ok') return false
  return done(remove, '삭제 실패', fault)
}

/** Answers whether it was done; a failure is told. */
export async function done(act: () => Promise<unknown>, title: string, fault: string): Promise<boolean> {
  try {
    await act()
    return true
  } catch (error) {
    await tellFailure(error, title, fault)
    return false
  }
}

export const tellDone = (title: string) => void $dialog.alert('success', title, undefined, { brief: true })
