import { ask, RefusedPayload } from '@/core'
import type { Item, OrderLine } from '@/core/order/line'
import { linesOfSet } from '@/core/order/line-sources'

/**
 * Gives new lines the present numbers of their set items: an order refers to these items by number, and each save of a product set
 * numbers them again. Rejects if a set no longer has an item, or if its number is that of a deleted line in `stored`: the server
 * would keep the deleted item's name.
 */
export async function updateSetItems(
  lines: readonly OrderLine[],
  stored: readonly OrderLine[] = [],
): Promise<void> {
  const added = lines.filter(({ item, num }) => item.from === 'set' && num === null)
  if (!added.length) return
  const { data } = await ask('GET /getSets', {}, { silent: true })
  const findPresent = ({ set, category, name }: Item) => {
    const stored = data.find(({ id }) => String(id) === String(set?.num))
    const alike = linesOfSet({ set_items: stored?.categories })
      .map(({ item }) => item)
      .filter((one) => one.category === category && one.name === name)
    return (alike.find((one) => one.set?.item === set?.item) ?? alike[0])?.set?.item
  }
  const found = added.map((line) => ({ line, number: findPresent(line.item) }))
  const missing = found.flatMap(({ line: { item }, number }) =>
    number ? [] : [item.set?.name ? `${item.name} (${item.set.name})` : item.name],
  )
  if (missing.length) {
    const text = '세트가 수정되거나 삭제되어 아래 품목이 더 이상 없습니다. 품목을 지우고 다시 추가해주세요.'
    throw new RefusedPayload([text, ...new Set(missing)].join('\n'))
  }
  const deleted = stored.filter(({ num }) => !lines.some((line) => line.num === num))
  const taken = found.find(({ line: { item }, number }) =>
    deleted.some(
      ({ item: { set, name } }) =>
        String(set?.num) === String(item.set?.num) && set?.item === number && name !== item.name,
    ),
  )
  if (taken)
    throw new RefusedPayload(
      `세트가 수정되어 삭제한 품목 대신 ${taken.line.item.name}을(를) 바로 저장할 수 없습니다. 이 품목 없이 먼저 저장한 뒤 다시 추가해주세요.`,
    )
  for (const { line, number } of found)
    if (line.item.set!.item !== number)
      Object.assign(line, { item: { ...line.item, set: { ...line.item.set, item: number } } })
}
