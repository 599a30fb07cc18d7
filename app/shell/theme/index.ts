import './fonts.css'
import './base.css'
import { cssVariables, themeTokens } from './tokens'

export * from './tokens'
export * from './tones'

/**
 * On a small PC the header draws the page smaller; letters then shrink less than everything else, so that they stay
 * readable. Pixel widths that must hold a text grow with them.
 */
const TYPE_SCALE = 'clamp(1, calc(0.85 / var(--page-zoom, 1)), 1.21)'
/** No letter comes out below this on the screen. */
const SMALLEST = 'calc(11px / var(--page-zoom, 1))'
/** What the gaps beside texts give up then. */
const SPARED = 'calc(12px * (var(--type-scale) - 1))'
const font = Object.fromEntries(
  Object.entries(themeTokens.font).map(([name, size]) => [
    name,
    `max(${size} * var(--type-scale), ${SMALLEST})`,
  ]),
)

/** Writes the tokens to the document; called once, before the first screen is drawn. */
export function installTheme() {
  if (document.getElementById('theme-tokens')) return
  const style = document.createElement('style')
  style.id = 'theme-tokens'
  const variables = cssVariables({ typeScale: TYPE_SCALE, spared: SPARED, ...themeTokens, font })
  style.textContent = `:root {\n${variables}\n}`
  document.head.prepend(style)
}
