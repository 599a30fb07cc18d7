import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { appFolder } from '../paths'

/** A link tag with the program's icon, for windows without files of their own. */
export function programIcon(): string {
  try {
    const icon = readFileSync(join(appFolder(), 'assets/public/icon.png'), 'base64')
    return `<link rel="icon" href="data:image/png;base64,${icon}">`
  } catch {
    return '' // The window shows the browser's icon.
  }
}
