import './fonts.css'
import './base.css'
import { cssVariables, themeTokens } from './tokens'

export * from './tokens'
export * from './tones'

/** Column widths by name: `tenWidth` is 10 %. */
const shares =
  'ten fifteen twenty twentyFive thirty thirtyFive forty fortyFive fifty fiftyFive sixty sixtyFive seventy seventyFive eighty eightyFive ninety ninetyFive hundred'
    .split(' ')
    .map((name, index) => `.${name}Width { width: ${10 + index * 5}%; }`)

/** Writes the tokens to the document; called once, before the first screen is drawn. */
export function installTheme() {
  if (document.getElementById('theme-tokens')) return
  const style = document.createElement('style')
  style.id = 'theme-tokens'
  style.textContent = [`:root {\n${cssVariables(themeTokens)}\n}`, ...shares].join('\n')
  document.head.prepend(style)
}
