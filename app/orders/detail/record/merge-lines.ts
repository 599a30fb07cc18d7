import { mergeEdits } from '@/core'
import { isCollected, type OrderLine } from '../../shared/line'
import { toSentLines, type SentLine } from '../../shared/sent-lines'

type Named<Line> = Record<string, Line | undefined>

/** A save may number the lines anew: each is known by its item, the second of an item as its second. */
function byItem(lines: readonly SentLine[]): Named<SentLine> {
  const counts: Record<string, number> = {}
  return Object.fromEntries(
    lines.map((line) => {
      const shopItem = 'catalogNum' in line ? line.catalogNum : null
      const item = [line.id, line.product_set_id, line.set_item_id, shopItem].join()
      counts[item] = (counts[item] ?? 0) + 1
      return [`${item} ${counts[item]}`, line]
    }),
  )
}

export interface LineConflict {
  theirs: OrderLine | undefined
  mine: OrderLine | undefined
}

/**
 * The lines after somebody else has stored the same order, each as `mergeEdits` has it. What has been collected meanwhile
 * is history: whatever was typed there, it is no longer ordered.
 */
export function mergeLines(
  base: readonly SentLine[],
  mine: readonly OrderLine[],
  theirs: readonly OrderLine[],
): { lines: OrderLine[]; conflicts: LineConflict[]; base: SentLine[] } {
  const [here, there] = [mine, theirs].map((lines) => toSentLines(lines, 'stored'))
  const lineOf = new Map([
    ...here.map((sent, at) => [sent, mine[at]] as const),
    ...there.map((sent, at) => [sent, theirs[at]] as const),
  ])
  const [before, own, others] = [base, here, there].map(byItem)
  const missing: Named<SentLine> = {}
  for (const name of Object.keys({ ...before, ...others })) missing[name] = undefined
  for (const [name, sent] of Object.entries(others)) {
    const line = sent && lineOf.get(sent)
    if (line && isCollected(line)) own[name] = before[name]
    // Kept here, it is still the stored line.
    const kept = own[name] && lineOf.get(own[name])
    if (line && kept) kept.num = line.num
  }
  const found = mergeEdits({ ...missing, ...before }, { ...missing, ...own }, { ...missing, ...others })
  // In the order in which they are stored, so that a device that took another's place stands there.
  const names = Object.keys({ ...others, ...own, ...before })
  const present = (lines: Named<SentLine>) => names.flatMap((name) => lines[name] ?? [])
  const shown = (sent: SentLine | undefined) => sent && lineOf.get(sent)
  return {
    lines: present(found.merged).map((sent) => lineOf.get(sent)!),
    conflicts: found.conflicts.map((name) => ({ theirs: shown(others[name]), mine: shown(own[name]) })),
    base: present(found.base),
  }
}
