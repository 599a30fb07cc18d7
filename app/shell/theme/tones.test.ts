/*
 * Checks the colour tables and the darkening of text that they rely on. One test walks through the
 * listed tones for low contrast, the other holds `legible` to the smallest change.
 */
import { expect, test } from 'vitest'
import { contrast, legible } from './legible'
import { toneNames, tones, type Tone } from './tones'

test('every tone has enough contrast', () => {
  // `tones.suspended` is a single tone, so it is wrapped to look like a table.
  const tables = { toneNames, ...tones, suspended: { suspended: tones.suspended } }
  const faint = Object.entries(tables).flatMap(([table, entries]) =>
    Object.entries(entries as Record<string, Tone>)
      .filter(([, { fg, bg }]) => contrast(fg, bg) < 4.5)
      .map(([name]) => `${table}: ${name}`),
  )
  expect(faint).toEqual([])
})

test('a colour is darkened only as far as needed, and keeps its hue', () => {
  expect(legible('#0f4c5c', '#ffffff')).toBe('#0f4c5c')
  const amber = legible('#f59e0b', '#fffbeb')
  const [red, green, blue] = [1, 3, 5].map((start) => parseInt(amber.slice(start, start + 2), 16))
  expect(contrast(amber, '#fffbeb')).toBeLessThan(5)
  // The shares are those of the input: 158 / 245 gives 0.64 and 11 / 245 gives 0.04.
  expect([green / red, blue / red].map((share) => Math.round(share * 100) / 100)).toEqual([0.64, 0.04])
})
