/*
 * Hands a prepared shop order to the desktop host and tells the user how it went. Orders that are
 * null or have no items end early with a message. Otherwise the login is read, the host opens the
 * shop with the items, and its answer becomes an error, a list of points to check, or plain
 * success.
 */
import { SHOPS, type CatalogOrderer } from '@bridge/index'
import { $dialog, desktop, dialogInfoBox, escapeHtml, showFailure } from '@/core'
import type { ShopOrder } from './purchase-lines'
import { fetchCatalogCredentials } from './shop-login'

/**
 * Fills in the shop's cart and order form in a separate window, where the user places and pays the order. True if the
 * shop was reached.
 */
export async function placeOrder(
  order: ShopOrder | null,
  deliveryRequest: string,
  orderer: CatalogOrderer | null,
): Promise<boolean> {
  const fail = async (kind: 'warning' | 'error', title: string, text: string) => {
    await $dialog.alert(kind, title, text)
    return false
  }
  if (!order) {
    const text = '카탈로그(하이메디/이로움/가하/늘푸른) 품목만 발주할 수 있습니다.'
    return fail('warning', '발주 대상 없음', text)
  }
  const { shop, items, skipped } = order
  const label = shop ? SHOPS[shop] : '카탈로그'
  if (!items.length) {
    const text = `${label} 상품 페이지 주소가 없어 발주 사이트로 이동할 수 없습니다.`
    return fail('warning', '발주 불가', text)
  }
  const host = desktop()
  if (!host) {
    // Without the desktop host nothing can be filled in: only the first item's page opens, and the
    // result is still true.
    window.open(items[0].url, '_blank', 'noopener')
    return true
  }

  let isStopped = false
  const busy = $dialog.busy('발주 진행 중', `${label} 사이트에 접속하고 있습니다.`, {
    onCancel() {
      isStopped = true
      host.stopCrawling('catalog').catch((error: Error) => console.error('발주 중단 실패:', error.message))
    },
  })
  try {
    // An order without a known shop passes "", which gives a null login.
    const login = await fetchCatalogCredentials(shop ?? '')
    const answer = await host.openCatalogUrl(items, login, deliveryRequest, orderer)
    busy.close()
    // A failure after the user has canceled is expected and needs no message. If the host
    // succeeded anyway, the normal path continues.
    if (!answer.success && isStopped) return false
    if (!answer.success) {
      return fail('error', '발주 실패', answer.error || '발주 사이트 접속에 실패했습니다.')
    }
    const notes = [
      'fallback' in answer && `${answer.message} 옵션과 수량은 사이트에서 직접 선택해 주세요.`,
      'warning' in answer && answer.warning,
      skipped.length && `함께 발주되지 않은 품목: ${skipped.join(', ')}`,
    ].filter(Boolean)
    if (notes.length) {
      // A note can itself contain line breaks, so the text is split again to give each line its
      // own bullet. The lines are inserted as HTML and must be escaped first.
      const lines = notes.join('\n').split('\n')
      const html = dialogInfoBox(lines.map((line) => `• ${escapeHtml(line)}`))
      await $dialog.alert('warning', '발주 확인 필요', undefined, { html })
    }
    return true
  } catch (error) {
    busy.close()
    await showFailure(error, '발주 실패', '발주 사이트 접속 중 오류가 발생했습니다.')
    return false
  }
}
