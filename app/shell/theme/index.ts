import './fonts.css'
import './base.css'
import { cssVariables, themeTokens } from './tokens'

export * from './tokens'
export * from './tones'

/**
 * In small windows the header zooms the page out. Text shrinks less than the rest to stay readable; pixel widths that
 * hold text are multiplied by this scale.
 */
const TYPE_SCALE = 'clamp(1, calc(0.85 / var(--page-zoom, 1)), 1.21)'
/** Minimum font size on the screen. */
const MIN_FONT_SIZE = 'calc(11px / var(--page-zoom, 1))'
/** Pixels by which gaps beside text shrink in return. */
const SPARED = 'calc(12px * (var(--type-scale) - 1))'
const font = Object.fromEntries(
  Object.entries(themeTokens.font).map(([name, size]) => [
    name,
    `max(${size} * var(--type-scale), ${MIN_FONT_SIZE})`,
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
