/** A stroke of a letter. Points are from 0 to 1, with y downwards. `isRound` makes it a curve. */
export interface Stroke {
  points: [number, number][]
  isRound?: boolean
}

/** Parses strokes on a grid of 9 by 9: `'08 80,~40 00 08'` is a straight stroke and a round one. */
const strokesOf = (text: string): Stroke[] =>
  text
    .split(',')
    .filter(Boolean)
    .map((part) => ({
      isRound: part.startsWith('~'),
      points: part
        .replace('~', '')
        .trim()
        .split(' ')
        .map(([x, y]): [number, number] => [Number(x) / 8, Number(y) / 8]),
    }))

/**
 * A closed curve that starts and ends at the middle of the top edge. ㅇ, O and Q share it.
 */
const ring = '~40 00 08 88 80 40'

/** Strokes of the consonants. Doubled ones are drawn from two. */
const consonants: Record<string, string> = {
  ㄱ: '00 80 78',
  ㄴ: '00 08 88',
  ㄷ: '80 00 08 88',
  ㄹ: '00 80 84 04 08 88',
  ㅁ: '00 80 88 08 00',
  ㅂ: '00 08 88 80,04 84',
  ㅅ: '40 43 08,43 88',
  ㅇ: ring,
  ㅈ: '00 80,40 43 08,43 88',
  ㅊ: '30 50,02 82,42 44 08,44 88',
  ㅋ: '00 80 78,04 84',
  ㅌ: '80 00 08 88,04 84',
  ㅍ: '00 80,20 28,60 68,08 88',
  ㅎ: '30 50,02 82,~44 04 08 88 84 44',
}
/**
 * The position in this list is the number of the initial in Unicode, so the order must not change.
 * Doubled consonants are written as two letters, which `consonantIn` draws side by side.
 */
const initials = 'ㄱ ㄱㄱ ㄴ ㄷ ㄷㄷ ㄹ ㅁ ㅂ ㅂㅂ ㅅ ㅅㅅ ㅇ ㅈ ㅈㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(' ')
/**
 * Also in Unicode order. The leading space makes the first entry '', which stands for a syllable
 * without a final.
 */
const finals =
  ' ㄱ ㄱㄱ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅅㅅ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(
    ' ',
  )

/** Vowels in Unicode order: the part below the consonant (line with ticks) and the part beside it (stems with arms). */
const vowels: [under: string, beside: string][] = [
  ['', '|-'],
  ['', '|-|'],
  ['', '|='],
  ['', '|=|'],
  ['', '-|'],
  ['', '-||'],
  ['', '=|'],
  ['', '=||'],
  ['^', ''],
  ['^', '|-'],
  ['^', '|-|'],
  ['^', '|'],
  ['^^', ''],
  ['v', ''],
  ['v', '-|'],
  ['v', '-||'],
  ['v', '|'],
  ['vv', ''],
  ['_', ''],
  ['_', '|'],
  ['', '|'],
]

/**
 * Edges as shares of the letter's square, from 0 to 1, with y downwards.
 */
type Box = [left: number, top: number, right: number, bottom: number]

/**
 * Maps strokes from the unit square into a box and returns new ones. In [0.22, 0.7, 0.86, 0.96]
 * the point (0.5, 1) becomes (0.54, 0.96). Syllables go through this twice: first their
 * consonants, then the whole letter.
 */
const fit = (strokes: Stroke[], [left, top, right, bottom]: Box): Stroke[] =>
  strokes.map(({ points, isRound }) => ({
    isRound,
    points: points.map(([x, y]) => [left + x * (right - left), top + y * (bottom - top)]),
  }))

/** One consonant, or two side by side. */
function consonantIn(names: string, [left, top, right, bottom]: Box): Stroke[] {
  // Destructuring a string takes its characters, so `other` is undefined for a single consonant.
  const [one, other] = names
  if (!other) return fit(strokesOf(consonants[one]), [left, top, right, bottom])
  // Two parts of 42% leave a gap of 16% between them.
  const width = (right - left) * 0.42
  return [
    ...fit(strokesOf(consonants[one]), [left, top, left + width, bottom]),
    ...fit(strokesOf(consonants[other]), [right - width, top, right, bottom]),
  ]
}

const line = (x0: number, y0: number, x1: number, y1: number): Stroke => ({ points: [[x0, y0], [x1, y1]] }) // prettier-ignore

function underline(kind: string, left: number, right: number, y: number, reach: number): Stroke[] {
  const middle = (left + right) / 2
  // Doubled kinds get two ticks beside the middle, '_' gets none and the others get one in the
  // middle.
  const offsets = kind.length > 1 ? [-0.14, 0.14] : kind === '_' ? [] : [0]
  // y grows downwards, so a tick that points up has the smaller y.
  const tip = kind.startsWith('^') ? y - reach : y + reach
  return [line(left, y, right, y), ...offsets.map((offset) => line(middle + offset, y, middle + offset, tip))]
}

/** Stems and arms from left to right, ending at the right edge of the letter. */
function stems(kind: string, top: number, bottom: number): Stroke[] {
  // An arm may stand at the start, at the end or between two stems. '|-|' has neither an arm on
  // the left nor one on the right, so its arm joins the stems.
  const hasArmLeft = /^[-=]/.test(kind)
  const count = kind.replace(/[^|]/g, '').length
  const hasArmRight = /[-=]$/.test(kind)
  // A stem with an arm on its right moves in to 0.78, so that the arm of 0.17 ends at 0.95, inside
  // the letter.
  const last = hasArmRight ? 0.78 : 0.88
  const places = count > 1 ? [last - 0.17, last] : [last]
  const isDouble = kind.includes('=')
  const middle = top + (bottom - top) * 0.5
  const heights = isDouble ? [middle - 0.1, middle + 0.1] : [middle]
  // '-||' has stems at 0.71 and 0.88 and an arm from 0.54 to 0.71; for '|-|' the arm runs from
  // 0.71 to 0.88.
  const [from, to] = hasArmLeft
    ? [places[0] - 0.17, places[0]]
    : [places[0], hasArmRight ? last + 0.17 : places[1]]
  // A lone '|' has no second stem, which leaves `to` undefined, so arms are made only after this
  // test.
  const arms = /[-=]/.test(kind) ? heights.map((y) => line(from, y, to, y)) : []
  return [...places.map((x) => line(x, top, x, bottom)), ...arms]
}

/**
 * Takes the syllable apart by its place in Unicode, where each initial covers 21 vowels times 28
 * finals = 588 places. 한 has index 10588: 10588 / 588 gives initial 18, ㅎ; the remainder 4 gives
 * vowel 0, '|-'; and 10588 % 28 = 4 gives the final ㄴ.
 */
function syllable(index: number): Stroke[] {
  const initial = initials[Math.floor(index / 588)]
  const [under, beside] = vowels[Math.floor((index % 588) / 28)]
  const final = finals[index % 28]
  const foot = final ? consonantIn(final, [0.22, 0.7, 0.86, 0.96]) : []
  // A final takes the strip from 0.7 to 0.96, so the stems stop above it at 0.6.
  const floor = final ? 0.6 : 0.98
  if (!under) {
    // The consonant gives way to the vowel: it ends at 0.5 if an arm points towards it, and 0.1
    // earlier for vowels of three characters, which are wider.
    const right = beside.startsWith('|') ? 0.58 : 0.5
    const width = beside.length > 2 ? right - 0.1 : right
    const box: Box = final ? [0.08, 0.08, width, 0.52] : [0.08, 0.16, width, 0.76]
    return [...consonantIn(initial, box), ...stems(beside, 0.03, floor), ...foot]
  }
  const isDown = under.startsWith('v')
  // A line with ticks pointing down moves up to make room for them. Without a final it lies at
  // 0.84 - 0.14 = 0.7 and the ticks end at 0.87; with one, it lies at 0.46 and they end at 0.56,
  // above the final.
  const y = (final ? 0.54 : 0.84) - (isDown ? (final ? 0.08 : 0.14) : 0)
  const reach = final ? 0.1 : 0.17
  const top = final ? 0.05 : 0.1
  // Keeps the consonant clear of the vowel: 0.1 above the line if the ticks point down, otherwise
  // 0.03 above the height that ticks pointing up reach.
  const bottom = y - (isDown ? 0.1 : reach + 0.03)
  if (!beside)
    return [
      ...consonantIn(initial, [0.22, top, 0.78, bottom]),
      ...underline(under, 0.04, 0.96, y, reach),
      ...foot,
    ]
  // Vowels with a part below and a part beside leave less width, so the consonant and the line
  // both end near this edge, before the stems.
  const side = beside.length > 2 ? 0.5 : 0.58
  return [
    ...consonantIn(initial, [0.1, top, side - 0.06, bottom]),
    ...underline(under, 0.03, side + 0.04, y, reach),
    ...stems(beside, 0.03, floor),
    ...foot,
  ]
}

/** Strokes of digits, capitals and other characters. */
const signs: Record<string, string> = {
  0: '~40 00 04 08 48 88 84 80 40',
  1: '12 40 48,18 78',
  2: '~01 00 80 84 08,08 88',
  3: '~00 80 84 34,~34 84 88 08',
  4: '60 05 85,60 68',
  5: '80 10 03,~03 83 88 08',
  6: '~70 00 08 88 83 05',
  7: '00 80 38',
  8: '~44 04 00 80 84 44,~44 04 08 88 84 44',
  9: '~18 88 80 00 05 83',
  A: '08 40 88,15 75',
  B: '00 08,~00 80 84 04,~04 84 88 08',
  C: '~81 80 00 08 88 87',
  D: '00 08,~00 80 88 08',
  E: '80 00 08 88,04 64',
  F: '80 00 08,04 64',
  G: '~81 80 00 08 88 84,84 54',
  H: '00 08,80 88,04 84',
  I: '40 48',
  J: '60 65,~65 68 08',
  K: '00 08,80 04 88',
  L: '00 08 88',
  M: '08 00 45 80 88',
  N: '08 00 88 80',
  O: ring,
  P: '00 08,~00 80 84 04',
  Q: `${ring},55 88`,
  R: '00 08,~00 80 84 04,44 88',
  S: '~81 80 00 04 84 88 08 07',
  T: '00 80,40 48',
  U: '00 04,~04 08 88 84,84 80',
  V: '00 48 80',
  W: '00 28 42 68 80',
  X: '00 88,80 08',
  Y: '00 44 80,44 48',
  Z: '00 80 08 88',
  '-': '14 74',
  '~': '~05 03 33 55 85 83',
  '.': '47 48',
  ',': '47 39',
  ':': '42 43,46 47',
  '·': '44 45',
  '/': '80 08',
  '(': '~60 32 36 68',
  ')': '~20 52 56 28',
  '%': '80 08,~20 00 03 33 30 20,~65 55 58 88 85 65',
  '+': '41 47,14 74',
  '=': '13 73,15 75',
  '□': '00 80 88 08 00',
  '※': '00 88,80 08',
}
/**
 * Looked up by the capital, so 'i' is as narrow as 'I'. Signs not listed get 0.6, or 0.5 in lower
 * case.
 */
const narrow: Record<string, number> = {
  ' ': 0.32,
  '.': 0.28,
  ',': 0.28,
  ':': 0.28,
  '·': 0.34,
  '(': 0.36,
  ')': 0.36,
  I: 0.28,
}

interface Letter {
  /** Distance to the next letter, as a share of the font size. */
  width: number
  strokes: Stroke[]
}

/**
 * Letters are built once and then shared by all callers, so their strokes must not be changed.
 */
const known = new Map<string, Letter>()

/** Strokes of a letter in a square of 1 by 1. Lower case is drawn as small capitals. */
export function letterOf(sign: string): Letter {
  let letter = known.get(sign)
  if (!letter) {
    // 0xAC00 is the first Hangul syllable, 가. The block holds 19 × 21 × 28 = 11,172 of them, so an
    // index outside that range belongs to another sign.
    const index = sign.charCodeAt(0) - 0xac00
    if (index >= 0 && index < 11_172)
      letter = { width: 0.98, strokes: fit(syllable(index), [0.04, 0.06, 0.94, 0.94]) }
    else {
      const capital = sign.toUpperCase()
      // Small capitals start at 0.34 instead of 0.14 but stand on the same base at 0.88.
      const isSmall = capital !== sign
      const width = narrow[capital] ?? (isSmall ? 0.5 : 0.6)
      // A sign without an entry, such as the space, has no strokes but keeps its width, so the
      // text after it does not shift onto it.
      const strokes = strokesOf(signs[capital] ?? '')
      letter = { width, strokes: fit(strokes, [0.07, isSmall ? 0.34 : 0.14, width - 0.07, 0.88]) }
    }
    known.set(sign, letter)
  }
  return letter
}
