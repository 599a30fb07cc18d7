import { onScopeDispose } from 'vue'
import { $dialog, dialogRequests, overNotice } from './dialog'
import { confirmDiscard } from './dialog-flow'
import { flushUrl } from './deferred-url'
import { session } from './session/session'

/** Entries that would be lost: a form, a table that people type into, a paper. Also what is under way: a run, a message. */
export interface Unsaved {
  readonly isChanged: boolean
  readonly isSaving: boolean
  /** Asked before it closes; "저장하지 않고 닫을까요?" unless told otherwise. */
  question?: string
  /** The user has signed out: nothing of it may stay behind. */
  discard?: () => void
}

const standing = new Set<Unsaved>()

/** For whatever people type into: signing out, another company and the end of the program ask about it while it stands. */
export function registerUnsaved(entry: Unsaved): void {
  standing.add(entry)
  onScopeDispose(() => standing.delete(entry), true)
}

/** The same for what has no form or list of its own; a run that nobody types into is never changed. */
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

/** A date or an amount counts once its field is left; the keyboard stays there all the same. */
function leaveField() {
  const field = document.activeElement
  if (!(field instanceof HTMLElement)) return
  field.blur()
  field.focus({ preventScroll: true })
}

/** For the `before-close` of a window: one question for all that is unsaved in it, and no end in the middle of a save. */
export async function mayClose(...entries: Unsaved[]): Promise<boolean> {
  leaveField()
  if (entries.some((entry) => entry.isSaving)) return false
  const changed = entries.find((entry) => entry.isChanged)
  return !changed || confirmDiscard(changed.question ?? '저장하지 않고 닫을까요?')
}

/** Also whatever holds the page under a notice: a fax, a merge, an extension of many. */
const isUnderWay = () =>
  dialogRequests.some(({ type }) => type === 'busy') || [...standing].some((entry) => entry.isSaving)
const isUnfinished = () => isUnderWay() || [...standing].some((entry) => entry.isChanged)

/** Asked before everything on the page goes at once. `isKept`: unfinished work lies in the storage, and goes too. */
export async function confirmLeave(
  way: '로그아웃' | '업체 전환' | '새로고침' | '복귀',
  isKept = false,
): Promise<boolean> {
  leaveField()
  if (!isKept && !isUnfinished()) return true
  const [title, text] = isUnderWay()
    ? ['진행 중인 작업이 있습니다.', '지금 나가면 작업이 중단됩니다.']
    : ['저장하지 않은 내용이 있습니다.', '지금 나가면 입력한 내용이 사라질 수 있습니다.']
  const answer = await overNotice(() =>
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

/** After a yes: drafts that would outlive the user go. */
export function discardDrafts(): void {
  for (const entry of standing) entry.discard?.()
}

/** Loads the page anew without a second question. */
export function reloadPage(): void {
  standing.clear()
  flushUrl()
  location.reload()
}

async function reloadIfAllowed() {
  if (await confirmLeave('새로고침')) reloadPage()
}

/** The browser asks in its own words when the window is closed; for a reload by key there are ours. */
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
