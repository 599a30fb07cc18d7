import type { List } from '@/shell/ui'

/**
 * Whether a press on a row takes it. Rows that do not answer the words in the search box yet are not the ones that the
 * user means: the press then begins the search.
 */
export function acceptsPress(list: List): boolean {
  const isAnswered = list.typed.trim() === list.search
  if (!isAnswered) void list.reload(1)
  return isAnswered && !list.loading
}
