import { markRaw, shallowReactive, type Component } from 'vue'
import { $dialog } from './dialog'
import { shownPage } from './navigation'

/**
 * Screens that other areas open by name. The table (`app/screens.ts`) says where each is; one that is not built yet
 * stands there as pending, so that its button answers and the list of what is missing is always at hand.
 */
type Load = () => Promise<{ default: Component }>
export interface PendingScreen {
  pending: string
}
export interface LoadedScreen {
  load: Load
  loadingText?: string
  failedText?: string
}
export type ScreenSource = Load | LoadedScreen | PendingScreen

export const pending = (title: string): PendingScreen => ({ pending: title })
export const isPending = (source: ScreenSource | undefined): source is PendingScreen =>
  source !== undefined && 'pending' in source

const SLOW_AFTER_MS = 200
const GIVE_UP_AFTER_MS = 30_000

let table: Record<string, ScreenSource> = {}
export function registerScreens(screens: Record<string, ScreenSource>): void {
  table = screens
}

/** The component of a screen, fetched on first use; null when the user has been told why there is none. */
export async function loadScreen(name: string): Promise<Component | null> {
  const source = Object.hasOwn(table, name) ? table[name] : undefined
  if (!source || isPending(source)) {
    if (!source) console.error(`No screen is registered as "${name}"`)
    await $dialog.alert('info', source?.pending ?? '화면', '준비 중인 화면입니다.')
    return null
  }
  const { load, loadingText, failedText } = typeof source === 'function' ? { load: source } : source
  let busy: ReturnType<typeof $dialog.busy> | undefined
  const slow = setTimeout(() => {
    busy = $dialog.busy(loadingText ?? '화면을 불러오는 중입니다...')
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
  /** The page that opened it: the screen is out of sight while another one is shown. */
  page: ReturnType<typeof shownPage>
  finish: (result: unknown) => void
}

/** What `ScreenHost` shows, the last one on top. */
export const openedScreens = shallowReactive<OpenedScreen[]>([])
let nextId = 1

/**
 * Opens a dialog screen; answers what it emits as `done` (which also closes it), or null when it is closed otherwise.
 * Further events are listened to with props such as `onSaved`.
 */
export async function openScreen<Result = any>(
  name: string,
  props: Record<string, unknown> = {},
): Promise<Result | null> {
  const component = await loadScreen(name)
  if (!component) return null
  return new Promise((resolve) => {
    const finish = resolve as (result: unknown) => void
    openedScreens.push({ id: nextId++, component, props, page: shownPage(), finish })
  })
}
