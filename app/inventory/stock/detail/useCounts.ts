import type { ItemCount, ListedItem } from '@bridge/server'
import { computed, reactive } from 'vue'
import { $dialog, ask, RefusedPayload, saveCompared, showFailure, useUnsaved } from '@/core'
import { barcodeOf, pieceCountOf } from '../../catalogue/stock-item'
import { countAfter, countOf, MIN_COUNTS } from './item-fields'
import type { StoredItem } from './useItem'

const FAILED: Record<ItemCount, string> = {
  quantity: '수량 업데이트 중 오류가 발생했습니다.',
  pieces_per_box: '박스당 개수 수정 중 오류가 발생했습니다.',
  piece_quantity: '낱개수량 수정 중 오류가 발생했습니다.',
  safety: '안전재고수량 수정 중 오류가 발생했습니다.',
}
const LABELS: Record<ItemCount, string> = {
  quantity: '수량',
  pieces_per_box: '박스당 개수',
  piece_quantity: '낱개수량',
  safety: '안전재고수량',
}
const SAVED: Partial<Record<ItemCount, string>> = {
  pieces_per_box: '박스당 개수가 수정되었습니다.',
  safety: '안전재고수량이 수정되었습니다.',
}

/** At a count of 0, a lost concentrator would still be offered for exchange. */
async function refuseConcentrator(barcode: string): Promise<void> {
  if (!barcode) return
  const { data } = await ask('GET /getOxygenList', { search: barcode }, { silent: true })
  if (data.some(({ oxy_number }) => oxy_number === barcode))
    throw new RefusedPayload(
      '등록된 산소발생기는 수량을 줄일 수 없습니다. 분실하거나 폐기한 기기는 [품목 삭제]로 지워주세요.',
    )
}

/**
 * Changes counts by a difference. Clicks are added up until the last change is stored, and then applied to the stored
 * count. This keeps what orders have taken meanwhile.
 */
export function useCounts(item: StoredItem) {
  /** Changes that are not stored yet. */
  const pending = reactive<Record<ItemCount, number>>({
    quantity: 0,
    pieces_per_box: 0,
    piece_quantity: 0,
    safety: 0,
  })
  const shown = computed(() => {
    const fields = Object.entries(pending).flatMap(([field, change]) =>
      change ? [[field, countAfter(item.record, field as ItemCount, change)]] : [],
    )
    return { ...item.record, ...Object.fromEntries(fields) } as ListedItem
  })

  /** Applies `change` to the stored count. False: the user cancelled. */
  async function store(field: ItemCount, change: number): Promise<boolean> {
    /** The last attempt, in case its response was lost. */
    let last: { from: number; to: number } | undefined
    if (field === 'quantity' && change < 0) await refuseConcentrator(barcodeOf(item.record))
    return saveCompared(
      async () => {
        const stored = await item.readStored()
        const from = countOf(stored, field)
        const isStored = from === last?.to
        const to = isStored ? from : countAfter(stored, field, change)
        // An order changed the count before or after the attempt.
        const isUnclear = last && !isStored && from !== last.from
        const conflicts = isUnclear ? [{ label: LABELS[field], theirs: from, mine: to }] : []
        return { stored, from, to, isStored, conflicts }
      },
      async ({ stored, from, to, isStored }, request) => {
        if (!isStored) {
          last = { from, to }
          await ask('POST /updateProductQuantities', { productId: item.num, [field]: to }, request)
        }
        const changed = { ...stored, [field]: to }
        pending[field] -= change
        item.put({ ...changed, all_quantity: pieceCountOf(changed) })
        return true
      },
    )
  }

  let sending: Promise<boolean> | undefined
  useUnsaved({ isSaving: () => Object.values(pending).some(Boolean) })

  async function send(): Promise<boolean> {
    let isStored = true
    for (;;) {
      const field = (Object.keys(pending) as ItemCount[]).find((name) => pending[name])
      if (!field) return isStored
      const failure = await store(field, pending[field]).then(
        (isDone) => !isDone && 'canceled',
        (error: unknown) => error,
      )
      if (!failure) continue
      // Later clicks were based on a count that was never stored.
      pending[field] = 0
      isStored = false
      void item.load()
      if (failure !== 'canceled') await showFailure(failure, '오류', FAILED[field])
    }
  }
  /** Changes the displayed count. True if it was stored. */
  function change(field: ItemCount, count: number): Promise<boolean> {
    pending[field] += count - countOf(shown.value, field)
    return (sending ??= send().finally(() => (sending = undefined)))
  }

  function step(field: ItemCount, by: 1 | -1) {
    const now = countOf(shown.value, field)
    if (by > 0 || now > MIN_COUNTS[field]) void change(field, now + by)
  }

  async function changeMany(field: ItemCount, sign: 1 | -1) {
    const title = sign < 0 ? '일괄삭제 수량 입력' : '일괄추가 수량 입력'
    const answer = await $dialog.prompt({ title, type: 'number', min: 0, max: 9_999_999_999 })
    const amount = Number.parseInt(answer ?? '', 10)
    if (!(amount > 0)) return
    const least = MIN_COUNTS[field]
    const now = countOf(shown.value, field) || least
    if (sign < 0 && field !== 'safety' && amount > now - least) {
      const text = least
        ? `감소할 수량(${amount})이 너무 큽니다. 박스당 개수는 최소 1개여야 합니다.`
        : `감소할 수량(${amount})이 현재 수량(${now})보다 많습니다. 수량이 0으로 설정됩니다.`
      const question = { title: '경고', text, ok: '확인', cancel: '취소', focus: 'cancel' } as const
      if ((await $dialog.confirm({ kind: 'warning', ...question })) !== 'ok') return
    }
    const isStored = await change(field, sign > 0 ? now + amount : Math.max(least, now - amount))
    if (isStored && SAVED[field]) await $dialog.alert('success', '성공', SAVED[field])
  }

  return reactive({
    shown,
    isPending: (field: ItemCount) => pending[field] !== 0,
    step,
    changeMany,
    /** Resolves when all changes are stored or have failed. */
    settled: async () => void (await sending),
  })
}
export type Counts = ReturnType<typeof useCounts>
