import { onScopeDispose } from 'vue'
import { $dialog, askDuringTask, dialogRequests } from '../dialogs/dialog'
import { confirmDiscard } from '../dialogs/dialog-flow'
import { flushUrl } from '../files/deferred-url'
import { isUnlocked, isWriting, operations } from '../http/operation'
import { session } from '../session/session'

/** Unsaved input, as in a form, table or document, or a task in progress. */
export interface Unsaved {
  readonly isChanged: boolean
  readonly isSaving: boolean
  /** Asked before closing; default "저장하지 않고 닫을까요?". */
  question?: string
  /** Called at logout: deletes stored drafts. */
  discard?: () => void
}

const registered = new Set<Unsaved>()

/** Until the current scope ends, a logout, a change of company and the end of the program ask about this entry. */
export function registerUnsaved(entry: Unsaved): void {
  registered.add(entry)
  onScopeDispose(() => registered.delete(entry), true)
}

/** Registers an entry for input without `useForm` or `useEdits`, or for a task. */
export function useUnsaved({
  isChanged = () => false,
  isSaving = () => false,
  ...rest
}: { isChanged?: () => boolean; isSaving?: () => boolean } & Pick<Unsaved, 'question' | 'discard'>) {
  const entry = {
    get isChanged() {
      return isChanged()
    },
    get isSaving() {
      return isSaving()
    },
    ...rest,
    mayClose: (): Promise<boolean> => mayClose(entry),
  }
  registerUnsaved(entry)
  return entry
}

/** Date and amount fields take over their input on blur. The focus returns to the field. */
function commitField() {
  const field = document.activeElement
  if (!(field instanceof HTMLElement)) return
  field.blur()
  field.focus({ preventScroll: true })
}

/** Text that is no date or amount exists only in its field. */
const hasRefusedText = () =>
  [...(document.activeElement?.closest('[data-layer]')?.querySelectorAll('input') ?? [])].some(
    ({ validity }) => validity.customError,
  )

/** For a dialog's `before-close`. Asks once about all unsaved entries; refuses while one is being saved. */
export async function mayClose(...entries: Unsaved[]): Promise<boolean> {
  commitField()
  const isSaving = entries.some((entry) => entry.isSaving)
  if (isSaving && !isUnlocked()) return false
  const changed = entries.find((entry) => entry.isChanged) ?? (hasRefusedText() && entries[0])
  if (!changed) return true
  if (isSaving) return confirmDiscard('처리가 끝나기 전에 닫을까요?', '실패하면 입력한 내용이 사라집니다.')
  return confirmDiscard(changed.question ?? '저장하지 않고 닫을까요?')
}

/** Includes tasks that show a busy dialog, such as sending a fax. */
const isBusy = () =>
  isWriting() ||
  dialogRequests.some((one) => one.type === 'busy' && !one.isLoading) ||
  [...registered].some((entry) => entry.isSaving)
const isUnfinished = () => isBusy() || [...registered].some((entry) => entry.isChanged)

/** Asks before all pages are closed. `hasDrafts`: there are also drafts in storage, which would be deleted. */
export async function confirmLeave(
  way: '로그아웃' | '업체 전환' | '새로고침' | '복귀',
  hasDrafts = false,
): Promise<boolean> {
  commitField()
  if (!hasDrafts && !isUnfinished()) return true
  const [title, text] = isBusy()
    ? ['진행 중인 작업이 있습니다.', '지금 나가면 작업이 중단됩니다.']
    : ['저장하지 않은 내용이 있습니다.', '지금 나가면 입력한 내용이 사라질 수 있습니다.']
  const answer = await askDuringTask(() =>
    $dialog.confirm({
      kind: 'question',
      title,
      text,
      ok: way,
      cancel: '계속 작성',
      danger: true,
      focus: 'cancel',
    }),
  )
  return answer === 'ok'
}

/** Call it after `confirmLeave`: deletes drafts that would survive the logout. */
export function discardDrafts(): void {
  for (const entry of registered) entry.discard?.()
}

/** Reloads the page without asking. */
export function reloadPage(): void {
  registered.clear()
  operations.clear()
  flushUrl()
  location.reload()
}

async function reloadIfAllowed() {
  if (await confirmLeave('새로고침')) reloadPage()
}

/** The browser's own question appears when the window is closed, the program's when a key reloads the page. */
export function guardUnsaved(): void {
  addEventListener('beforeunload', (event) => {
    if (session.signedIn && isUnfinished()) event.preventDefault()
  })
  document.addEventListener(
    'keydown',
    (event) => {
      const isReload =
        event.key === 'F5' || ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'r')
      if (!isReload || !isUnfinished()) return
      event.preventDefault()
      event.stopImmediatePropagation()
      void reloadIfAllowed()
    },
    true,
  )
}
