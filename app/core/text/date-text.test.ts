/*
 * Checks how typed dates, times and months are read and written back, and which days a preset
 * range covers. Most cases send a text through `parse` and then `stringify`, so an empty result
 * means that the text was refused.
 */
import { expect, test } from 'vitest'
import {
  dateTextFormatter,
  dateTimeTextFormatter,
  monthTextFormatter,
  presetSpan,
  type DateFormat,
  type DatePreset,
} from './date-text'

const reads = (format: DateFormat, text: string) => format.stringify(format.parse(text))

// Separators may be missing only if month and day have two digits. "0099-01-01" is refused because
// `Date` takes the year 99 as 1999, which no longer matches what was typed.
test.each([
  ['20240229', '2024-02-29'],
  ['20230229', ''],
  ['2024.3.5', '2024-03-05'],
  ['2024/03/05', '2024-03-05'],
  [' 2024 3 5 ', '2024-03-05'],
  ['24-03-05', ''],
  ['2024-13-01', ''],
  ['0099-01-01', ''],
  ['2024-03-05 10:30', ''],
  ['2024-1-1 12', ''],
  ['내일', ''],
])('date typed as "%s" → "%s"', (text, date) => expect(reads(dateTextFormatter, text)).toBe(date))

// Eight digits alone are read as a day at midnight; seconds are accepted but dropped.
test.each([
  ['2024-03-05 10:30', '2024-03-05 10:30'],
  ['20240305103059', '2024-03-05 10:30'],
  ['20240305', '2024-03-05 00:00'],
  ['2024-03-05 9:30', ''],
  ['2024-03-05 24:00', ''],
  ['2024-1-1 10:10:00', ''],
])('time typed as "%s" → "%s"', (text, date) => expect(reads(dateTimeTextFormatter, text)).toBe(date))

test.each([
  ['202403', '2024-03'],
  ['2024-3', '2024-03'],
  ['2024-03-05', '2024-03'],
  ['2024년 3월', '2024-03'],
  ['2024-13', ''],
  ['2024-1-1', ''],
])('month typed as "%s" → "%s"', (text, month) => expect(reads(monthTextFormatter, text)).toBe(month))

test('an invalid date gives an empty text', () => expect(dateTextFormatter.stringify(new Date(NaN))).toBe(''))

// For `sixMonths` the month index is 3 - 6 = -3, which `Date` carries back to October 2023.
test.each<[DatePreset, string, string]>([
  ['today', '2024-03-01', '2024-03-01'],
  ['yesterday', '2024-02-29', '2024-02-29'],
  ['thisMonth', '2024-03-01', '2024-03-31'],
  ['lastMonth', '2024-02-01', '2024-02-29'],
  ['sixMonths', '2023-10-01', '2024-03-31'],
  ['all', '', ''],
])('the range "%s" on 1 March 2024', (preset, start, end) =>
  expect(presetSpan(preset, '2024-03-01')).toEqual({ start, end }),
)
