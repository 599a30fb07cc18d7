/*
 * Checks that misread Korean is repaired and that everything else comes back unchanged.
 */
import { expect, test } from 'vitest'
import { decodeText } from './text-repair'

/**
 * Makes one character per UTF-8 byte; 가 has three, so two of them are an incomplete sequence.
 */
const misread = (text: string) => String.fromCharCode(...new TextEncoder().encode(text))

test.each([
  ['Korean read as Latin-1', misread('산소발생기'), '산소발생기'],
  ['correct Korean', '산소발생기', '산소발생기'],
  ['plain ASCII', 'order 12', 'order 12'],
  ['a lone accented letter is no UTF-8', 'é', 'é'],
  ['half of a character', misread('가').slice(0, 2), misread('가').slice(0, 2)],
])('%s', (_, text, expected) => expect(decodeText(text)).toBe(expected))
