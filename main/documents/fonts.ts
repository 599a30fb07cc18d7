import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { appFolder, userData } from '../paths'

const fonts = () => join(appFolder(), 'node_modules/pretendard/dist')

const weights = { 400: 'Regular', 700: 'Bold' }
let faces: string | undefined

const face = (weight: string, name: string) => {
  const data = readFileSync(join(fonts(), `web/static/woff2-subset/Pretendard-${name}.subset.woff2`))
  const source = `url(data:font/woff2;base64,${data.toString('base64')})`
  return `@font-face{font-family:Pretendard;font-weight:${weight};src:${source} format('woff2')}`
}

/** A document may name the program's own font without carrying it: it looks on paper as it does on the screen. */
export function withOwnFont(html: string): string {
  if (!/Pretendard/.test(html) || /@font-face/.test(html)) return html
  faces ??= Object.entries(weights)
    .map(([weight, name]) => face(weight, name))
    .join('')
  return `${html}<style>${faces}</style>`
}

/**
 * Linux machines may have no Korean font at all, and documents name all kinds of them. The browser that renders then
 * falls back to the font that the program brings along.
 */
export function fontEnvironment(): Record<string, string> {
  const folder = join(fonts(), 'public/static/alternative')
  if (process.platform !== 'linux' || !existsSync(folder)) return {}
  const system = process.env.FONTCONFIG_FILE ?? '/etc/fonts/fonts.conf'
  const file = join(userData(), 'fonts.conf')
  mkdirSync(userData(), { recursive: true })
  writeFileSync(
    file,
    `<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig>
  <include ignore_missing="yes">${system}</include>
  <dir>${folder}</dir>
</fontconfig>
`,
  )
  return { FONTCONFIG_FILE: file }
}
