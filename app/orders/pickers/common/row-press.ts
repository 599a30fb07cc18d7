import type { List } from '@/shell/ui'

/**
 * Whether a click on a row picks it. While the rows do not match the typed search yet, a click starts the search
 * instead.
 */
export function acceptsPress(list: List): boolean {
  const isCurrent = list.typed.trim() === list.search
  if (!isCurrent) void list.reload(1)
  return isCurrent && !list.loading
}
