import { escapeRegExp } from '../common/task-fields'

const squeeze = (text: string) => text.replace(/\s+/g, ' ').trim()

/** "색상: 블루" → "블루" */
export function stripOptionLabel(text: string): string {
  const whole = squeeze(text)
  return whole.split(/[:：]/).at(-1)!.trim() || whole
}

/** "블루 (+1,000원)" → "블루" */
export const withoutSurcharge = (option: string) =>
  squeeze(option)
    .replace(/\s*[(（][^()（）]*[)）]$/, '')
    .trim()

function score(option: string, wanted: string): number {
  if (option === wanted) return 1000
  if (option.includes(wanted)) return 500 - (option.length - wanted.length)
  if (wanted.includes(option)) return 100 + option.length
  return -Infinity
}

/** Index of the shop's option that fits the catalogue's name best, or -1. */
export function matchHaimediOptionIndex(wanted: string, options: string[]): number {
  const candidates = [...new Set([stripOptionLabel(wanted), squeeze(wanted)])].filter(Boolean)
  let best = -1
  let bestScore = -Infinity
  options.forEach((text, index) => {
    const option = withoutSurcharge(text)
    if (!option) return
    const points = Math.max(...candidates.map((candidate) => score(option, candidate)))
    if (points > bestScore) [best, bestScore] = [index, points]
  })
  return best
}

/** Whether a text contains the option as a whole word: "블루그레이" is not "블루". */
export function namesOption(text: string, option: string): boolean {
  const name = escapeRegExp(stripOptionLabel(option))
  return new RegExp(`(?<![\\p{L}\\p{N}])${name}(?![\\p{L}\\p{N}])`, 'u').test(text)
}
