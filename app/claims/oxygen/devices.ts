import type { StoredLine } from '@bridge/server'

const listOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : String(value ?? '').split(',')).map((entry) => String(entry ?? '').trim())

const wordsOf = ({ name, name0, name1, name2, name3 }: StoredLine) =>
  [name, name0, name1, name2, name3].filter(Boolean).join(' ')

/** Numbers of an order's home and portable concentrators. */
export function devicesOf(lines: readonly StoredLine[]): { home: string; mobile: string } {
  const concentrators = lines.filter((line) => line.quantity > 0 && wordsOf(line).includes('산소'))
  const numberOf = (word: string) => {
    const line = concentrators.find((one) => wordsOf(one).includes(word))
    return line ? (listOf(line.options?.bcode).find(Boolean) ?? line.bcode ?? line.name3 ?? '') : ''
  }
  return { home: numberOf('가정'), mobile: numberOf('휴대') }
}
