import { themeTokens } from './tokens'

/** A colour that carries meaning: text, ground and, where there is one, the dot before the text. */
export interface Tone {
  readonly fg: string
  readonly bg: string
  readonly dot?: string
}

const { softTone } = themeTokens

/** The general tones, by name; what has no table of its own takes one of these. */
export const toneNames = {
  ...softTone,
  brand: { fg: themeTokens.brand, bg: themeTokens.brandBg, dot: themeTokens.brandLight },
  pink: { ...themeTokens.suspendedTone, dot: '#ec4899' },
  cyan: themeTokens.basicStageTone.prepare,
} as const satisfies Record<string, Tone>

export type ToneName = keyof typeof toneNames

export function toneOf(tone: Tone | ToneName | undefined): Tone {
  return (typeof tone === 'string' ? toneNames[tone] : tone) ?? softTone.slate
}

/** What each colour means, by the screen that shows it. */
export const tones = {
  suspended: themeTokens.suspendedTone,
  basicStage: themeTokens.basicStageTone,
} as const
