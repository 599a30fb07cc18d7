import type { MainWindow } from '../platform'

let current: MainWindow | null = null

/** The one main window, or null before it is there. Look at `alive` before relying on its page. */
export const mainWindow = () => current

/** Brings what the program has to say out from under other windows. */
export const showMainWindow = async () => void (await current?.focus().catch(() => {}))

export function setMainWindow(window: MainWindow) {
  current = window
}
