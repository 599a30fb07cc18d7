/*
 * Answers requests to order from a supplier shop or to check a deposit there. An order is first
 * reduced to lines with a web address, then handed to the shop automation; if that throws, the
 * default browser opens the product instead. Errors during either run are logged and returned as a
 * result with a general message.
 */
import { handle, RejectedCall } from '../../channels'
import { log } from '../../log'
import { platform } from '../../platform'
import { messageOf } from '../common/redact'
import { purchaseItems } from './purchase-items'

/**
 * Undefined until the first order loads the module, so a stop request before that returns false
 * without loading it.
 */
let shops: typeof import('./run-catalog') | undefined
/** Stops filling in an order. False if none is in progress. */
export const stopOrdering = () => shops?.stopOrdering() ?? false

/** Registers the channels for supplier shops. Their automation is loaded on first use. */
export function registerCatalog() {
  handle('open-catalog-url', async (given, credentials, deliveryRequest, orderer) => {
    const items = purchaseItems(given)
    if (!items.length) throw new RejectedCall('허용되지 않는 URL 형식입니다.')
    try {
      shops = await import('./run-catalog')
      return await shops.runCatalog(items, credentials, deliveryRequest, orderer)
    } catch (error) {
      log.error('IPC', `카탈로그 URL 열기 실패: ${messageOf(error)}`)
      // Reached only if the run throws. A returned result with `success: false` goes back
      // unchanged and opens no browser.
      try {
        await platform().openExternal(items[0].url)
        return { success: true, message: '기본 브라우저로 열었습니다.', fallback: true }
      } catch {
        return { success: false, error: '발주 사이트 접속에 실패했습니다. 잠시 후 다시 시도해 주세요.' }
      }
    }
  })

  handle('check-catalog-deposit', async (credentials, siteId) => {
    try {
      const { runCatalogDeposit } = await import('./deposit')
      return await runCatalogDeposit(credentials, siteId)
    } catch (error) {
      log.error('IPC', `예치금 확인 실패: ${messageOf(error)}`)
      return { success: false, error: '예치금 확인에 실패했습니다. 잠시 후 다시 시도해 주세요.' }
    }
  })
}
