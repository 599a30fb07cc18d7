/*
 * Shows the installed program and crawler versions and starts their updates through the desktop
 * app. Loading runs at the start and on each return to the page, and again after a crawler update.
 * Both updates go through one runner, which refuses a second start, shows a busy window and then
 * the result. The update functions turn failures into a result of kind 'error', so the runner
 * shows them like any other.
 */
import type { CrawlerUpdateResult } from '@bridge/index'
import { reactive } from 'vue'
import { $dialog, desktop, dialogParagraph, escapeHtml, onReactivated } from '@/core'

const DESKTOP_ONLY = '업데이트는 데스크탑 앱에서만 가능합니다.'
const messageOf = (error: unknown) => (error as Error).message

/** Installed versions and their updates. Only one update runs at a time. */
export function useVersions() {
  const state = reactive({
    program: '',
    crawler: '',
    isProgramCurrent: false,
    isCrawlerCurrent: false,
    isChecked: false,
    running: null as 'program' | 'crawler' | null,
  })

  async function load(): Promise<void> {
    const host = desktop()
    try {
      // In a browser there is no host: the versions stay empty, but the check still counts as
      // finished.
      if (host) {
        const installed = await host.getAppVersions()
        state.program = installed.appVersion || ''
        state.crawler = installed.crawlerVersion || ''
        const { program, crawler } = await host.checkLatestVersions()
        // Without an answer for the program, it is not claimed to be current.
        state.isProgramCurrent = program?.upToDate ?? false
        state.isCrawlerCurrent = crawler?.upToDate ?? false
      }
    } catch (error) {
      // The versions are stored before the second call, so they remain visible if only the check
      // for newer ones fails.
      console.error('버전 정보 조회 실패:', messageOf(error))
    }
    // Set after a failure too: it means that the check has ended, not that it succeeded.
    state.isChecked = true
  }
  void load()
  onReactivated(load)

  /** Blocks the page until the result is known. */
  async function run(
    what: 'program' | 'crawler',
    [doing, text, title]: [string, string, string],
    work: () => Promise<{ kind: 'success' | 'info' | 'error'; html: string }>,
  ): Promise<void> {
    if (!desktop()) return $dialog.alert('info', '안내', DESKTOP_ONLY)
    if (state.running) return
    // Set before anything is awaited, so a second click already finds it and does nothing.
    state.running = what
    const busy = $dialog.busy(doing, text)
    try {
      const { kind, html } = await work()
      // The busy window must be gone before the result opens. The same steps in the finally block
      // cover work that throws.
      busy.close()
      state.running = null
      await $dialog.alert(kind, title, undefined, { html: dialogParagraph(html) })
    } finally {
      busy.close()
      state.running = null
    }
  }

  const updateCrawler = () =>
    run(
      'crawler',
      ['크롤러 업데이트 중...', '크롤러의 최신 버전을 확인하고 있습니다.', '크롤러 업데이트'],
      async () => {
        // A rejected call becomes an unsuccessful result, so the versions are loaded again and the
        // error is shown in either case. The runner has already made sure that the desktop app is
        // present.
        const result = await desktop()!
          .updateCrawlersNow()
          .catch(
            (error): CrawlerUpdateResult =>
              ({ success: false, error: messageOf(error) }) as CrawlerUpdateResult,
          )
        await load()
        // The message is inserted as HTML, so error texts and version numbers are escaped first.
        if (!result.success)
          return { kind: 'error', html: `업데이트 실패 (${escapeHtml(result.error || '알 수 없는 오류')})` }
        if (!result.updated) return { kind: 'success', html: '이미 최신 버전입니다.' }
        const restart = '<span style="color:var(--soft-tone-amber-fg)">(앱 재시작 후 적용)</span>'
        const done = `최신 버전(${escapeHtml(result.latestVersion)})으로 업데이트되었습니다.`
        return { kind: 'success', html: `${done}<br>${restart}` }
      },
    )

  const updateProgram = () =>
    run(
      'program',
      ['프로그램 업데이트 확인 중...', '프로그램의 최신 버전을 확인하고 있습니다.', '프로그램 업데이트'],
      async () => {
        try {
          const answer = await desktop()!.checkForUpdates()
          if (!answer.success)
            return { kind: 'error', html: escapeHtml(answer.error || '업데이트 확인에 실패했습니다.') }
          const text = '새 버전이 있으면 설치 안내 창이 표시됩니다. 안내 창이 없으면 이미 최신 버전입니다.'
          // Update information alone is not taken as proof of a newer version, so the text
          // describes both outcomes.
          return answer.updateInfo
            ? { kind: 'info', html: text }
            : { kind: 'success', html: '이미 최신 버전입니다.' }
        } catch (error) {
          return { kind: 'error', html: `업데이트 확인 실패 (${escapeHtml(messageOf(error))})` }
        }
      },
    )

  return { state, updateCrawler, updateProgram }
}
