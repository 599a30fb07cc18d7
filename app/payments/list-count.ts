import type { List } from '@/shell/ui'

/** "80건", or "3건 / 전체 80건" with a search or filter; undefined until loaded. */
export function countText(
  { count, all }: Pick<List, 'count' | 'all'>,
  isFiltered: unknown,
): string | undefined {
  if (count === undefined) return undefined
  const [found, every] = [count, all.length].map((number) => `${number.toLocaleString('ko-KR')}건`)
  return isFiltered ? `${found} / 전체 ${every}` : every
}
