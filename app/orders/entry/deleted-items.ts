import { $dialog, ask, forEachLimited } from '@/core'
import type { OrderLine } from '@/core/order/line'

async function isInStock({ num, name, barcode }: OrderLine['item']): Promise<boolean> {
  // A colleague may have renamed the item, so the second search has no name.
  for (const search of new Set([barcode || name, ''])) {
    const { contentsList } = await ask('POST /getProducts', { page: 0, search }, { silent: true })
    if (contentsList.some((item) => item.num === Number(num))) return true
  }
  return false
}

/** Asks before ordering items that a colleague has deleted: the server stores their lines without a name. */
export async function confirmDeletedItems(lines: readonly OrderLine[]): Promise<boolean> {
  const deleted = new Set<string>()
  const items = new Map(
    lines.flatMap(({ item }) => (item.from === 'stock' ? [[item.num, item] as const] : [])),
  )
  try {
    await forEachLimited([...items.values()], async (item) => {
      if (!(await isInStock(item))) deleted.add(item.name)
    })
  } catch (error) {
    // The order can be stored without this check.
    console.error('품목 확인 실패:', (error as Error).message)
  }
  if (!deleted.size) return true
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '삭제된 품목이 있습니다',
    text: `다른 사용자가 재고에서 삭제한 품목입니다.\n${[...deleted].join(', ')}\n그대로 저장하면 주문서에 품목명이 남지 않습니다.`,
    ok: '그대로 저장',
    cancel: '취소',
    danger: true,
    focus: 'cancel',
  })
  return answer === 'ok'
}
