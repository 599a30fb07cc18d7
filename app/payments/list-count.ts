import type { List } from '@/shell/ui'

/** "3건 / 전체 80건" where a search or a choice may hide some of them, else "80건". */
export function countText({ total, all }: Pick<List, 'total' | 'all'>, isChosen: unknown): string {
  const [found, every] = [total, all.length].map((count) => `${count.toLocaleString('ko-KR')}건`)
  return isChosen ? `${found} / 전체 ${every}` : every
}
