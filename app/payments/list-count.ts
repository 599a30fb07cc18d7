import type { List } from '@/shell/ui'

/** "3건 / 전체 80건" where a search or a choice may hide some of them, else "80건"; nothing while nobody knows. */
export function countText(
  { count, all }: Pick<List, 'count' | 'all'>,
  isChosen: unknown,
): string | undefined {
  if (count === undefined) return undefined
  const [found, every] = [count, all.length].map((number) => `${number.toLocaleString('ko-KR')}건`)
  return isChosen ? `${found} / 전체 ${every}` : every
}
