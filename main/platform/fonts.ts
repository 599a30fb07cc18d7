import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { appFolder, userData } from '../paths'

/** Path of a file of the font package that ships with the program. */
export const bundledFont = (name: string) => join(appFolder(), 'node_modules/pretendard/dist', name)

/** Linux machines may have no Korean font. This makes the bundled font available to the browser as a fallback. */
export function fontEnvironment(): Record<string, string> {
  const folder = bundledFont('public/static/alternative')
  if (process.platform !== 'linux' || !existsSync(folder)) return {}
  const system = process.env.FONTCONFIG_FILE ?? '/etc/fonts/fonts.conf'
  const text = `<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig>
  <include ignore_missing="yes">${system}</include>
  <dir>${folder}</dir>
</fontconfig>
`
  try {
    const file = join(userData(), 'fonts.conf')
    writeFileSync(file, text)
    return { FONTCONFIG_FILE: file }
  } catch {
    return {} // The file can't be written: only the system's fonts are available.
  }
}
