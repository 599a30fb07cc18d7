/*
 * Runs one product look-up through the crawler host and turns its raw answer into reactive rows
 * whose quantity and price can be edited. While the host works, a busy dialog shows its progress
 * and offers cancelling; afterwards the result is sorted into cancelled, failed, incomplete or
 * complete. An incomplete list is still returned, after an alert that names the gaps. The
 * remaining functions work on the rows: one picks a group heading, the other drops the list index
 * and replaces unusable numbers before sending.
 */
import type { LookupShortfall } from '@bridge/index'
import type { RegisteredConsumable } from '@bridge/server'
import { reactive } from 'vue'
import { $dialog, $notify, $toast, crawler, dialogParagraph, escapeHtml } from '@/core'

/** A product of the insurer's register. The user enters quantity and price. */
export interface FoundProduct extends Omit<RegisteredConsumable, 'quantity' | 'price'> {
  /** Index in the list. */
  id: number
  quantity: number | null
  price: number | null
}

const FAILED = '공단 품목 조회 중 오류가 발생했습니다.'
const TITLE = '공단 품목 조회 중...'
const ESCAPE = '취소하려면 ESC 키를 눌러주세요.'

/** Looks up products on the insurer's public site. Null after a failure, which is already reported. */
export async function lookUpProducts(
  kinds: readonly string[],
  maker: string,
): Promise<FoundProduct[] | null> {
  const host = await crawler()
  if (!host) return null
  $toast.info('공단 품목 등록 시작', `선택한 ${kinds.length}개 품목을 조회합니다.`)
  let isCancelled = false
  // Cancelling only sets the flag and asks the host to stop. The function still waits for
  // `startCrawling` to settle before it returns.
  const busy = $dialog.busy(TITLE, `공단 사이트에서 품목 정보를 가져오고 있습니다.\n${ESCAPE}`, {
    onCancel() {
      isCancelled = true
      // Stops only this look-up, not a claim in progress.
      host
        .stopCrawling('nhis-register')
        .catch((error: Error) => console.error('조회 중지 실패:', error.message))
    },
  })
  const unsubscribe = host.onCrawlingProgress(({ type, message }) => {
    if (type === 'nhis-diabetes-register' && message) busy.update(TITLE, `${message}\n${ESCAPE}`)
  })
  try {
    const result = await host.startCrawling({
      type: 'nhis-diabetes-register',
      selectedItems: [...kinds],
      selectedMaker: maker,
      engine: '',
    })
    busy.close()
    // Checked before `success`, so a stopped look-up counts as cancelled whatever the host
    // answered, and products it did return are dropped.
    if (isCancelled) {
      $notify('warning', '공단 품목 등록 취소', '사용자가 조회를 중단했습니다.')
      return null
    }
    if (!result.success || !Array.isArray(result.products)) {
      const reason = result.success ? '공단 응답에 목록이 없습니다.' : FAILED
      $notify('error', '공단 품목 등록 실패', result.error || reason)
      return null
    }
    const products = result.products.map(foundProduct)
    const missing = result.missingTotal ?? 0
    // The list is returned only once this alert has settled. With 18 products and 2 missing, the
    // notification below then says 18 were found, 2 fewer than the site states.
    if (missing > 0) await reportMissing(missing, result.shortfalls ?? [])
    const count = products.length
    if (missing > 0) {
      const text = `${count}개 조회 — 공단 표기보다 ${missing}건 적습니다.`
      $notify('warning', '공단 품목 등록 완료 (일부 누락)', text)
    } else {
      const text = `${kinds.length}개 품목에서 ${count}개 제품을 조회했습니다.`
      $notify('success', '공단 품목 등록 완료', text)
    }
    return products
  } catch (error) {
    busy.close()
    $notify('error', '공단 품목 등록 실패', (error as Error).message || FAILED)
    return null
  } finally {
    // Also runs after the early returns above, so the progress listener never outlives its
    // look-up.
    unsubscribe()
  }
}

/**
 * Called through `map`, so `id` is the position in the answer: 0, 1, 2. Absent or null fields
 * become empty strings.
 */
function foundProduct(product: Record<string, unknown>, id: number): FoundProduct {
  const text = (name: string) => String(product[name] ?? '')
  return reactive({
    id,
    quantity: 1,
    price: null,
    productName: text('productName'),
    productCode: text('productCode'),
    modelName: text('modelName'),
    makerName: text('makerName'),
    categoryName: text('categoryName'),
  })
}

const reportMissing = (missing: number, shortfalls: readonly LookupShortfall[]) =>
  $dialog.alert('warning', `${missing}건을 가져오지 못했습니다`, undefined, {
    html: [
      ...shortfalls.map(({ itemName, got, expected }) =>
        dialogParagraph(`${escapeHtml(itemName)}: ${escapeHtml(got)} / ${escapeHtml(expected)}건`),
      ),
      dialogParagraph(
        '<br>아래 목록은 <b>일부만</b> 담겨 있습니다.<br>빠진 품목이 필요하면 다시 조회해 주세요.',
      ),
    ].join(''),
  })

export const groupOf = ({ categoryName, productName }: FoundProduct): string =>
  categoryName || productName || '기타'

/** Defaults: quantity 1, price 0. */
export const sentProduct = ({ id: _, quantity, price, ...product }: FoundProduct): RegisteredConsumable => ({
  ...product,
  quantity: quantity && quantity > 0 ? quantity : 1,
  price: price && price > 0 ? price : 0,
})
