import { readFileSync } from 'node:fs'
import { ownFont } from '../platform/fonts'

const WEIGHTS = { 400: 'Regular', 700: 'Bold' }
let faces: string | undefined

function face(weight: string, name: string) {
  const data = readFileSync(ownFont(`web/static/woff2-subset/Pretendard-${name}.subset.woff2`))
  const source = `url(data:font/woff2;base64,${data.toString('base64')})`
  return `@font-face{font-family:Pretendard;font-weight:${weight};src:${source} format('woff2')}`
}

/** A document may name the program's own font without carrying it: it looks on paper as it does on the screen. */
export function withOwnFont(html: string): string {
  if (!/Pretendard/.test(html) || /@font-face/.test(html)) return html
  faces ??= Object.entries(WEIGHTS)
    .map(([weight, name]) => face(weight, name))
    .join('')
  return `${html}<style>${faces}</style>`
}
