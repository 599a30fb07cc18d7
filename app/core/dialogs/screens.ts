import { markRaw, shallowReactive, type Component } from 'vue'
import { $dialog } from './dialog'
import { openFrames, type Layer } from './layers'
import { currentOperation, isLeftBehind } from '../http/operation'
import { shownPage } from '../page/navigation'
import { session } from '../session/session'

/**
 * Screens that any area can open over the page: `await openScreen('client-picker')`. Each area declares its screens
 * beside its code, with their props and result.
 *
 *     declare module '@/core/dialogs/screens' {
 *       interface Screens {
 *         'client-picker': (props?: { withOrderHistory?: boolean }) => PickedClient
 *       }
 *     }
 *
 * `app/screens.ts` maps the names to components.
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type -- the areas fill it
export interface Screens {}
export type ScreenName = keyof Screens
type Given<Name extends ScreenName> = Screens[Name] extends (...props: infer Props) => unknown ? Props : never
type Answer<Name extends ScreenName> = Screens[Name] extends (...props: never) => infer Result
  ? Exclude<Result, void>
  : never

type Load = () => Promise<{ default: Component }>
interface LoadedScreen {
  load: Load
  loadingText?: string
  failedText?: string
}
export type ScreenSource = Load | LoadedScreen

const SLOW_AFTER_MS = 200
const GIVE_UP_AFTER_MS = 30_000

type ScreenTable = Partial<Record<ScreenName, ScreenSource>>
let table: ScreenTable = {}
export function registerScreens(screens: ScreenTable): void {
  table = screens
}

/** Null if the screen cannot be loaded; the user has then seen an error. */
async function loadScreen(name: ScreenName): Promise<Component | null> {
  const source = table[name]!
  const { load, loadingText, failedText } = typeof source === 'function' ? { load: source } : source
  let busy: ReturnType<typeof $dialog.busy> | undefined
  const slow = setTimeout(() => {
    busy = $dialog.busy(loadingText ?? '화면을 불러오는 중입니다...', '', { isLoading: true })
  }, SLOW_AFTER_MS)
  let giveUp: ReturnType<typeof setTimeout> | undefined
  try {
    const late = new Promise<never>((_, reject) => {
      giveUp = setTimeout(() => reject(new Error('timeout')), GIVE_UP_AFTER_MS)
    })
    return markRaw((await Promise.race([load(), late])).default)
  } catch (error) {
    console.error(`화면 불러오기 실패 (${name}):`, error)
    busy?.close()
    const text = failedText ?? '화면을 불러오지 못했습니다. 창을 닫고 다시 시도해주세요.'
    await $dialog.alert('error', '불러오기 실패', text, { button: '확인' })
    return null
  } finally {
    clearTimeout(slow)
    clearTimeout(giveUp)
    busy?.close()
  }
}

export interface OpenedScreen {
  id: number
  component: Component
  props: Record<string, unknown>
  /** The page that opened it. The screen is hidden while another page is shown. */
  page: ReturnType<typeof shownPage>
  finish: (result: unknown) => void
}

/** What `ScreenHost` shows, the last one on top. */
export const openedScreens = shallowReactive<OpenedScreen[]>([])
let nextId = 1

/** A double click opens the screen only once. Inside the new screen, a click can open another one of its kind. */
const DOUBLE_CLICK_MS = 400
const justOpened = new Map<ScreenName, { from?: Layer; answer: Promise<unknown> }>()

/**
 * Opens a screen. Resolves to the value of its `done` event, or to null if it was closed otherwise. Every event whose
 * name begins with "close" closes it. Props such as `onSaved` listen to its events. Later changes of the props have no
 * effect: pass a reactive object or a function instead. It doesn't open if the user has meanwhile cancelled the
 * operation, closed the window from which it was requested, or gone to another page.
 */
export function openScreen<Name extends ScreenName>(
  name: Name,
  ...[props]: Given<Name>
): Promise<Answer<Name> | null> {
  const from = openFrames().findLast(({ kind }) => kind === 'frame')
  const open = justOpened.get(name)
  if (open && open.from === from) return open.answer as Promise<Answer<Name> | null>
  const answer = show<Answer<Name>>(name, { ...(props as object | undefined) })
  justOpened.set(name, { from, answer })
  void answer.then(() => justOpened.delete(name))
  return answer
}

async function show<Result>(name: ScreenName, props: Record<string, unknown>): Promise<Result | null> {
  const user = session.number
  const page = shownPage()
  const operation = currentOperation()
  const component = await loadScreen(name)
  setTimeout(() => justOpened.delete(name), DOUBLE_CLICK_MS)
  if (!component || session.number !== user || isLeftBehind(operation)) return null
  return new Promise((resolve) => {
    const finish = resolve as (result: unknown) => void
    openedScreens.push({ id: nextId++, component, props, page, finish })
  })
}
