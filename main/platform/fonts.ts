import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { appFolder, userData } from '../paths'

/** A file of the font that the program brings along. */
export const bundledFont = (name: string) => join(appFolder(), 'node_modules/pretendard/dist', name)

/**
 * Linux machines may have no Korean font at all, and documents and outside pages name all kinds of them. The browser
 * then falls back to the program's own.
 */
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
    return {} // Without a place for the file the system's fonts must do.
  }
}
