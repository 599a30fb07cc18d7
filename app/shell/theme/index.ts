import './fonts.css'
import './base.css'
import { cssVariables, themeTokens } from './tokens'

export * from './tokens'
export * from './tones'

/** Writes the tokens to the document; called once, before the first screen is drawn. */
export function installTheme() {
  if (document.getElementById('theme-tokens')) return
  const style = document.createElement('style')
  style.id = 'theme-tokens'
  style.textContent = `:root {\n${cssVariables(themeTokens)}\n}`
  document.head.prepend(style)
}
