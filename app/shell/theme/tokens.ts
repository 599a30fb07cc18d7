/** Colours, sizes and shadows of the whole page. Styles read them as CSS variables: `text.sub` is `--text-sub`. */
export const themeTokens = {
  brand: '#0f4c5c',
  brandLight: '#1a6b7a',
  brandBg: '#e8f4f6',
  white: '#ffffff',
  bg: '#f8fafc',
  bgSoft: '#f1f5f9',
  border: '#e2e8f0',
  borderStrong: '#cbd5e1',
  brandTint: 'rgba(15, 76, 92, 0.06)',
  brandTintStrong: 'rgba(15, 76, 92, 0.12)',
  /** `onTint` replaces `sub` on tinted backgrounds, where `sub` has too little contrast. */
  text: { body: '#1e293b', sub: '#64748b', muted: '#94a3b8', onTint: '#475569' },

  marker: '#8b5cf6',
  ai: '#8b5cf6',
  aiDeep: '#7c3aed',
  aiMid: '#3b82f6',
  aiEnd: '#06b6d4',
  aiBorder: '#ddd6fe',
  aiBg: '#ede9fe',
  aiSurface: 'linear-gradient(135deg, #f6f4ff 0%, #eff6ff 55%, #ecfeff 100%)',
  aiStrip: 'linear-gradient(90deg, #8b5cf6, #3b82f6, #06b6d4)',
  aiGrad: 'linear-gradient(135deg, #8b5cf6, #3b82f6)',
  aiFlow: 'linear-gradient(120deg, #7c3aed, #8b5cf6, #3b82f6, #06b6d4, #3b82f6, #8b5cf6, #7c3aed)',
  aiShadow: '0 2px 8px rgba(109, 40, 217, 0.3)',

  danger: '#dc2626',
  dangerBg: '#fee2e2',
  success: '#10b981',
  successBg: '#dcfce7',
  warning: '#f59e0b',
  warningBg: '#fef3c7',

  softTone: {
    green: { fg: '#047857', bg: '#ecfdf5', dot: '#10b981' },
    blue: { fg: '#1d4ed8', bg: '#eff6ff', dot: '#3b82f6' },
    red: { fg: '#b91c1c', bg: '#fef2f2', dot: '#ef4444' },
    violet: { fg: '#6d28d9', bg: '#f5f3ff', dot: '#8b5cf6' },
    amber: { fg: '#b45309', bg: '#fffbeb', dot: '#f59e0b' },
    slate: { fg: '#475569', bg: '#f1f5f9', dot: '#94a3b8' },
  },
  suspendedTone: { fg: '#db2777', bg: '#fce7f3' },
  basicStageTone: {
    prepare: { fg: '#0e7490', bg: '#cffafe', dot: '#06b6d4' },
    sent: { fg: '#7c3aed', bg: '#ede9fe', dot: '#8b5cf6' },
  },

  fontFamily:
    "'Pretendard', -apple-system, BlinkMacSystemFont, 'Segoe UI', 'Roboto', 'Oxygen', 'Ubuntu', 'Cantarell', 'Fira Sans', 'Droid Sans', 'Helvetica Neue', sans-serif",
  font: {
    xs: '11px',
    sm: '12px',
    base: '13px',
    md: '14px',
    lg: '16px',
    xl: '20px',
    display: '30px',
  },
  weight: { normal: 500, bold: 600, heavy: 700 },
  radius: { sm: '4px', md: '6px', lg: '8px', xl: '12px', pill: '999px', full: '50%' },
  controlHeight: '34px',
  controlHeightLg: '50px',
  space: { xs: '4px', sm: '6px', md: '8px', lg: '12px', xl: '16px', xxl: '24px' },

  shadowColor: 'rgba(15, 76, 92, 0.08)',
  shadowColorHover: 'rgba(15, 76, 92, 0.15)',
  shadow: {
    sm: '0 1px 3px rgba(0, 0, 0, 0.1)',
    md: '0 2px 8px rgba(15, 76, 92, 0.1)',
    lg: '0 4px 12px rgba(15, 76, 92, 0.3)',
    focus: '0 0 0 3px rgba(15, 76, 92, 0.1)',
    danger: '0 2px 8px rgba(220, 38, 38, 0.18)',
  },

  scrim: 'rgba(15, 23, 42, 0.82)',
  ink: '#0b2b33',
  inkDeep: '#04161a',
  onDark: {
    body: 'rgba(255, 255, 255, 0.92)',
    sub: 'rgba(255, 255, 255, 0.72)',
    muted: 'rgba(255, 255, 255, 0.55)',
    border: 'rgba(255, 255, 255, 0.28)',
    surface: 'rgba(255, 255, 255, 0.06)',
    surfaceHover: 'rgba(255, 255, 255, 0.12)',
  },
  shadowOnDark: '0 6px 16px rgba(4, 22, 26, 0.38)',
  shadowOnDarkLg: '0 18px 38px rgba(4, 22, 26, 0.55)',
  shadowOnDarkXl: '0 24px 60px rgba(4, 22, 26, 0.60)',
  brandGlow: 'rgba(26, 107, 122, 0.42)',

  accent: '#f15f2a',
  accentMuted: '#f79f7f',
  accentSoft: 'rgba(241, 95, 42, 0.18)',
  promoTone: {
    tevo: { solid: '#1a6b7a', soft: 'rgba(26, 107, 122, 0.30)' },
    velk: { solid: '#2d7cba', soft: 'rgba(45, 124, 186, 0.24)' },
    notice: { solid: '#f15f2a', soft: 'rgba(241, 95, 42, 0.18)' },
  },
  migrationTone: {
    order: { solid: '#0f4c5c', soft: '#e8f4f6' },
    stock: { solid: '#d9730d', soft: '#fdf1e4' },
    recipients: { solid: '#059669', soft: '#e6f6ef' },
    company: { solid: '#7c3aed', soft: '#f1ebfe' },
    cashReceipt: { solid: '#2563eb', soft: '#e9f0fe' },
    taxInvoice: { solid: '#dc2626', soft: '#fdeceb' },
  },
  docTone: {
    header: 'linear-gradient(135deg, #667eea 0%, #764ba2 100%)',
    invoicer: { fg: '#be185d', label: '#fdf2f8', side: '#fce7f3', border: '#fbcfe8' },
    invoicee: { fg: '#1d4ed8', label: '#eff6ff', side: '#dbeafe', border: '#bfdbfe' },
    notice: { fg: '#c2410c', bg: '#fff7ed', border: '#fed7aa' },
    popbill: {
      blue: '#0349ff',
      red: '#fe4600',
      tint: 'rgba(3, 73, 255, 0.06)',
      border: 'rgba(3, 73, 255, 0.35)',
    },
  },

  transition: 'all 0.2s ease',
} as const

/** Widths in pixels at which the layout changes. */
const BREAKPOINTS = { sm: 480, md: 768, lg: 1024 } as const

/** For `matchMedia`; style sheets write the plain numbers. */
export const SCREEN_QUERIES = {
  mobile: `(max-width: ${BREAKPOINTS.sm}px)`,
  tablet: `(max-width: ${BREAKPOINTS.md}px)`,
  laptop: `(max-width: ${BREAKPOINTS.lg}px)`,
} as const

/**
 * A string or number is a value and ends a branch; an object is a group whose name becomes part of
 * the variable names below it. The type refers to itself, so groups may nest to any depth, as
 * `migrationTone.cashReceipt.solid` does with three levels. Numbers are written without a unit:
 * `weight.normal` becomes `--weight-normal: 500;`, so a length has to be a string that includes
 * its unit, such as '34px'.
 */
type Tokens = { readonly [name: string]: string | number | Tokens }

/**
 * Puts a hyphen before each capital: `controlHeightLg` becomes `control-height-lg`. Neighbouring
 * capitals are split one by one, so `bgUI` would give `bg-u-i`, and a leading capital would add an
 * extra hyphen. Renaming a token therefore renames its variable, and the text that reads it does
 * not follow. For example, the font sizes built in `installTheme` contain `var(--type-scale)`,
 * which exists only because the token passed there is called `typeScale`.
 */
const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => '-' + letter.toLowerCase())

/** `{ text: { sub: '#64748b' } }` gives `--text-sub: #64748b;`. */
export function cssVariables(tokens: Tokens, prefix = '-'): string {
  // The default prefix is a single hyphen because each level adds another before its name: "-" and
  // `brand` give `--brand`. A group hands its own full name down, so `softTone.green.fg` passes
  // through `--soft-tone` and `--soft-tone-green` to `--soft-tone-green-fg: #047857;`. Names must
  // stay distinct after joining: a token `textSub` beside `text.sub` would declare `--text-sub`
  // twice, and in CSS the later one wins. The result holds declarations only, so the caller has to
  // wrap them in a rule, as `installTheme` does with `:root`.
  return Object.entries(tokens)
    .map(([name, value]) =>
      typeof value === 'object'
        ? cssVariables(value, `${prefix}-${kebab(name)}`)
        : `${prefix}-${kebab(name)}: ${value};`,
    )
    .join('\n')
}
