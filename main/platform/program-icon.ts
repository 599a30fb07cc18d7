import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { appFolder } from '../paths'

/** Gives a window whose page is built in memory the program's icon. */
export function programIcon(): string {
  try {
    const icon = readFileSync(join(appFolder(), 'assets/public/icon.png'), 'base64')
    return `<link rel="icon" href="data:image/png;base64,${icon}">`
  } catch {
    return '' // The browser's own must do.
  }
}
