import { $format, mergeEdits, type Conflict } from '@/core'
import { deviceKindOf } from '@/core/order/oxygen-items'
import { isCollected, isOneDevice, type OrderLine } from '@/core/order/line'
import { toSentLines, type SentLine } from '../../shared/sent-lines'

type Named<Line> = Record<string, Line | undefined>

/** A save can change the numbers of lines, so each is identified by its item and a counter for equal items. */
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

const renamed = (lines: Named<SentLine>, from: string, to: string): Named<SentLine> =>
  Object.fromEntries(Object.entries(lines).map(([name, line]) => [name === from ? to : name, line]))

const isPortable = ({ item }: OrderLine) => deviceKindOf(item) === '휴대용'
/** A patient has one home and one portable concentrator, so another one of the same type is its replacement. */
const canReplace = (one: OrderLine | undefined, other: OrderLine | undefined) =>
  [one, other].every((line) => line && isOneDevice(line)) && isPortable(one!) === isPortable(other!)
const canReplaceHeld = (one: OrderLine | undefined, other: OrderLine | undefined) =>
  canReplace(one, other) && ![one!, other!].some(isCollected)

/** Each save of a product set numbers its items again, so a number may mean another item than before. */
const isOtherSetItem = ({ item }: OrderLine, { item: other }: OrderLine) =>
  item.from === 'set' && item.name !== other.name

function lineText(line: OrderLine | undefined, device = ''): string {
  if (!line) return '삭제됨'
  const { trade, quantity, loosePieces, price, option, units } = line
  const pieces = units.map((unit) =>
    [unit.barcode, unit.size, unit.color, unit.note].filter(Boolean).join(' '),
  )
  const count = `${quantity}개${loosePieces ? ` + 낱개 ${loosePieces}` : ''}`
  const facts = [trade, count, $format.price(price), option, ...pieces]
  return [...new Set([device, ...facts])].filter(Boolean).join(' · ')
}

/**
 * Merges edited lines with those that a colleague has stored since, each by `mergeEdits`. Edits of a line that was
 * collected since are discarded.
 */
export function mergeLines(
  base: readonly SentLine[],
  mine: readonly OrderLine[],
  theirs: readonly OrderLine[],
): { lines: OrderLine[]; conflicts: Conflict[]; base: SentLine[] } {
  const [here, there] = [mine, theirs].map((lines) => toSentLines(lines, 'stored'))
  const lineOf = new Map([
    ...here.map((sent, at) => [sent, mine[at]] as const),
    ...there.map((sent, at) => [sent, theirs[at]] as const),
  ])
  const shown = (sent: SentLine | undefined) => sent && lineOf.get(sent)
  const before = byItem(base)
  let [own, others] = [here, there].map(byItem)

  // A swapped device is compared with the one it replaced. As two lines, both would be rented.
  const added = (lines: Named<SentLine>) => Object.keys(lines).filter((one) => !before[one])
  for (const name of Object.keys(before).filter((name) => !others[name])) {
    const kept = own[name] ? [name] : added(own).filter((one) => !others[one])
    const swaps = kept.flatMap((from) => added(others).map((to) => [from, to]))
    const swap = swaps.find(([from, to]) => canReplaceHeld(shown(own[from]), shown(others[to])))
    if (swap) {
      own = renamed(own, swap[0], name)
      others = renamed(others, swap[1], name)
      continue
    }
    // Replaced here, removed there. Only a removed line with a barcode can have been a device.
    const by = added(own).find((one) => !others[one] && isOneDevice(shown(own[one])!))
    if (by && !own[name] && before[name]!.options.bcode.some(Boolean)) own = renamed(own, by, name)
  }
  // Two devices that were added at the same time are compared, too.
  for (const from of added(own).filter((one) => !others[one])) {
    const to = added(others).find((one) => !own[one] && canReplaceHeld(shown(own[from]), shown(others[one])))
    if (to) own = renamed(own, from, to)
  }

  const missing: Named<SentLine> = {}
  for (const name of Object.keys({ ...before, ...others })) missing[name] = undefined
  /** Devices that were replaced here and collected there, with their replacements. */
  const replaced: [name: string, by: SentLine][] = []
  for (const [name, sent] of Object.entries(others)) {
    const line = shown(sent)
    if (line && isCollected(line)) {
      const isHeld = (lines: Named<SentLine>) => (lines[name]?.quantity ?? 0) > 0
      const by = added(own).find((one) => !others[one] && canReplace(line, shown(own[one])))
      if (by && isHeld(before) && !isHeld(own)) replaced.push([name, own[by]!])
      own[name] = before[name]
    }
    // The edited line gets the number of the stored one.
    const kept = shown(own[name])
    if (line && kept && !isOtherSetItem(line, kept)) kept.num = line.num
  }
  const found = mergeEdits({ ...missing, ...before }, { ...missing, ...own }, { ...missing, ...others })
  for (const [name] of replaced) found.base[name] = before[name]
  // In stored order, so that a replacement appears in the place of the old device.
  const names = Object.keys({ ...others, ...own, ...before })
  const present = (lines: Named<SentLine>) => names.flatMap((name) => lines[name] ?? [])
  return {
    lines: present(found.merged).map((sent) => lineOf.get(sent)!),
    conflicts: [
      ...found.conflicts.map((name) => {
        const [stored, typed] = [shown(others[name]), shown(own[name])]
        const isSwapped = stored && typed && stored.item.num !== typed.item.num
        return {
          label: `품목 ${(stored ?? typed)?.item.name ?? ''}`,
          theirs: lineText(stored, isSwapped ? `${stored.item.barcode}(으)로 교체됨` : ''),
          mine: lineText(typed, isSwapped ? typed.item.barcode : ''),
        }
      }),
      ...replaced.map(([name, by]) => {
        const [{ item }, typed] = [shown(others[name])!, shown(by)!]
        const theirs = `${item.barcode} 회수됨`
        return { label: `품목 ${item.name}`, theirs, mine: lineText(typed, typed.item.barcode) }
      }),
    ],
    base: present(found.base),
  }
}
