import { amountOf } from '@bridge/imports/numbers'
import type { ShopKey } from '@bridge/index'
import { computed, ref } from 'vue'
import { $dialog, desktop, failureReason } from '@/core'
import { fetchCatalogCredentials } from './shop-login'

/** Shops whose balance the program cannot read. */
const UNREADABLE: readonly string[] = ['eroum', 'medall'] satisfies ShopKey[]

/** The company's prepaid balance at a shop. Reading it takes seconds, because the host signs in to the shop. */
export function useDeposit(site: string) {
  const depositLoading = ref(false)
  const depositAmount = ref<string | null>(null)
  const depositError = ref('')
  const depositValue = computed(() => amountOf(depositAmount.value))

  function setResult(amount: string | null, error = '') {
    depositAmount.value = amount
    depositError.value = error
  }

  async function readBalance() {
    try {
      const answer = await desktop()!.checkCatalogDeposit(await fetchCatalogCredentials(site), site)
      if (answer.success) setResult(answer.deposit)
      else setResult(null, answer.error || '예치금을 확인하지 못했습니다.')
    } catch (error) {
      console.error('예치금 확인 실패:', (error as Error).message)
      setResult(null, failureReason(error, '예치금 확인 중 오류가 발생했습니다.'))
    }
  }

  /** `silent`: not requested by the user. Only a balance or a failure is shown. */
  async function checkDeposit({ silent = false } = {}) {
    if (depositLoading.value) return
    if (UNREADABLE.includes(site)) {
      setResult(null)
      if (!silent) {
        await $dialog.alert('info', '개발 중', '해당 거래처의 예치금 확인 기능은 현재 개발 중입니다.')
      }
      return
    }
    if (!desktop()) return setResult(null, silent ? '' : '데스크톱 앱에서만 예치금 확인이 가능합니다.')
    depositError.value = ''
    depositLoading.value = true
    await readBalance()
    depositLoading.value = false
  }

  return { depositLoading, depositAmount, depositError, depositValue, checkDeposit }
}
