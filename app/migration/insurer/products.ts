import type { NhisOxygenProduct, OxygenDevice } from '@bridge/server'
import { $dialog, $globalState, ask, failureReason, minuteInKorea, withBusyDialog } from '@/core'
import {
  showErrorNotification,
  showInfoNotification,
  showSuccessNotification,
  showWarningNotification,
} from '../notices'
import { LONG_REQUEST } from '../long-request'
import { planOxygenProductImport, type DeviceType } from './product-plan'
import ProductKindForm from './ProductKindForm.vue'
import { NO_LIST, type Visit } from './site'

const SAVE_FAILED = '산소발생기 목록 저장 실패'

async function registeredDevices(): Promise<OxygenDevice[]> {
  try {
    return (await ask('GET /getOxygenList', {}, { silent: true })).data
  } catch (error) {
    console.warn('등록된 산소발생기 조회 실패:', (error as Error).message)
    return []
  }
}

/** Registers a firm's concentrators from the insurer's list. Known ones are skipped. */
export async function runOxygenCrawlingStep({ crawl, isOver }: Visit) {
  const cancelled = { success: false, cancelled: true }
  const companyName = await $dialog.prompt({
    title: '공단에서 산소발생기 제품 가져오기',
    text: '가져올 회사명',
    value: $globalState.company ?? '',
    placeholder: '회사명을 입력하세요',
    check: (name) => (name.trim() ? '' : '회사명을 입력해주세요.'),
    ok: '가져오기',
  })
  if (companyName === null) return cancelled
  showInfoNotification('산소발생기 목록 가져오기 시작', '산소발생기 목록을 가져오는 중입니다.')
  const claimId = `oxygen-products-${minuteInKorea()}`
  const found = await crawl({ type: 'navigate-oxygen-list', claimId, companyName })
  if (isOver()) return cancelled
  // A reply without a list must explain why.
  if (!found.success || !(found.products || found.message)) {
    const unsaid = found.success ? NO_LIST : '산소발생기 목록 페이지 이동 중 오류가 발생했습니다.'
    const reason = found.error || unsaid
    showErrorNotification('산소발생기 목록 가져오기 실패', reason)
    return { success: false }
  }
  const products = (found.products ?? []) as NhisOxygenProduct[]
  if (!products.length) {
    const warning = found.warning ? `\n경고: ${String(found.warning)}` : ''
    const text = (found.message || '가져온 산소 제품이 없습니다.') + warning
    showWarningNotification('산소발생기 목록 없음', text, { timer: 5000 })
    return { success: false }
  }

  const plan = planOxygenProductImport(products, await registeredDevices())
  const types = await $dialog.form<Record<string, DeviceType>>(
    ProductKindForm,
    { plan },
    { title: '산소발생기 타입 선택', ok: '저장하기', width: '640px' },
  )
  if (!types) return cancelled
  const typed = products.map((product) => ({
    ...product,
    oxygenType: types[product.productName ?? ''] ?? '가정용',
  }))
  try {
    const { data } = await withBusyDialog(
      '산소발생기 목록 저장 중...',
      `총 ${products.length}개의 제품을 저장하고 있습니다.`,
      () => ask('POST /bulkRegisterOxygen', { products: typed }, LONG_REQUEST),
    )
    const { total = 0, inserted = 0, productInserted = 0, skipped = 0 } = data ?? {}
    const details = [
      `✓ 산소발생기 신규: ${inserted}개`,
      `✓ 재고 품목 신규: ${productInserted}개`,
      `⊘ 중복/무효: ${skipped}개`,
    ].join('\n')
    const text = `총 ${total}개의 제품 정보를 처리했습니다.`
    showSuccessNotification('산소발생기 목록 저장 완료', text, { details })
    return { success: true, inserted, total, products }
  } catch (error) {
    showErrorNotification(SAVE_FAILED, failureReason(error, '산소발생기 목록 저장 중 오류가 발생했습니다.'))
    return { success: false }
  }
}
