/*
 * Connects the page's window calls to the current main window. The window is looked up anew at
 * each call, because it can be replaced while the program runs. Minimizing, maximizing and closing
 * give no answer; the other channels return a value, and those that need a window go through
 * `withPage`, which turns a missing one into an error.
 */
import type { Answer } from '@bridge'
import { handle, listen } from '../channels'
import { isDevelopment } from '../paths'
import type { MainWindow } from '../platform'
import { requestQuit } from '../quit/quit'
import { mainWindow } from './current'

/** Runs an action on the main window. Returns an error if there is none. */
async function withPage(act: (window: MainWindow) => Promise<string>): Promise<Answer<{ message: string }>> {
  const window = mainWindow()
  if (!window?.alive) return { success: false, error: '윈도우를 찾을 수 없습니다.' }
  return { success: true, message: await act(window) }
}

/** The response must be sent before the reload ends the page. */
function reload(window: MainWindow, ignoreCache: boolean) {
  // The caller is told of success once the reload is scheduled, so a reload that fails later is
  // dropped silently.
  setTimeout(() => void window.reload({ ignoreCache }).catch(() => {}), 50)
}

export function registerWindowChannels() {
  listen('minimize-window', () => mainWindow()?.minimize())
  listen('maximize-window', () => mainWindow()?.toggleMaximized())
  listen('close-window', requestQuit)
  handle('is-window-maximized', () => {
    const window = mainWindow()
    return !!window?.alive && window.maximized
  })
  handle('reload-page', () =>
    withPage(async (window) => {
      reload(window, false)
      return '페이지가 새로고침되었습니다.'
    }),
  )
  handle('force-reload-page', () =>
    withPage(async (window) => {
      reload(window, true)
      return '페이지가 강제 새로고침되었습니다.'
    }),
  )
  handle('toggle-dev-tools', async () => {
    // Checked before the window, so outside development this error comes back even if no window
    // exists.
    if (!isDevelopment()) return { success: false, error: '개발 환경에서만 사용 가능합니다.' }
    return withPage(async (window) =>
      (await window.toggleDevTools()) ? '개발자 도구가 열렸습니다.' : '개발자 도구가 닫혔습니다.',
    )
  })
}
