import type { MainWindow } from '../platform'

let current: MainWindow | null = null

/** The main window, or null before it opens. Check `alive` before using its page. */
export const mainWindow = () => current

/** Brings the window to the front. */
export const showMainWindow = async () => void (await current?.focus().catch(() => {}))

export function setMainWindow(window: MainWindow) {
  current = window
}
