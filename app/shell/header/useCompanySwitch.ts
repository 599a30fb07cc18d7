import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { SharedCompany } from '@bridge/server'
import {
  $globalState,
  ask,
  confirmLeave,
  latest,
  onPageEvents,
  reloadPage,
  showFailure,
  storeSession,
} from '@/core'
import { flushUrl } from '@/core/files/deferred-url'
import { hasPage } from './main-menu'

const SWITCH_KEYS = ['originalCompanyKey', 'originalCompanyName', 'isSwitchedCompany', 'currentCompanyKey']

/** The home and current company while working in another one; null at home. */
function restoreCompanySwitchState() {
  const home = Number(localStorage.getItem('originalCompanyKey'))
  if (!home || localStorage.getItem('isSwitchedCompany') !== 'true') return null
  return {
    home: { num: home, name: localStorage.getItem('originalCompanyName') ?? '' },
    current: Number(localStorage.getItem('currentCompanyKey')),
  }
}

export function forgetCompanySwitch(): void {
  for (const key of SWITCH_KEYS) localStorage.removeItem(key)
}

const AWAY = {
  title: '업체 전환 실패',
  failed: '업체 전환 중 오류가 발생했습니다.',
}
const BACK = {
  title: '복귀 실패',
  failed: '원래 업체로 복귀 중 오류가 발생했습니다.',
}

/**
 * Switches to companies that share their data, and back. Each switch starts a new session and reloads the page, so the
 * state read at the start stays valid.
 */
export function useCompanySwitch() {
  const router = useRouter()
  const switched = restoreCompanySwitchState()
  const sharedCompanies = ref<SharedCompany[]>([])
  const isSwitching = ref(false)

  const home = computed<SharedCompany>(
    () => switched?.home ?? { num: Number($globalState.company_key), name: $globalState.company_name },
  )
  const current = computed(() => switched?.current ?? home.value.num)

  const newest = latest()
  /** Always read for the home company: the list is the same wherever the user works. */
  async function fetchSharedCompanies(): Promise<void> {
    if (!home.value.num) return
    const options = { silent: true, silentUnauthorized: true }
    try {
      const request = ask('GET /getSharedCompanies', { companykey: home.value.num }, options)
      sharedCompanies.value = (await newest(request)).data
    } catch (error) {
      console.error('[Header] 공유업체 목록 조회 실패:', (error as Error).message)
      sharedCompanies.value = []
    }
  }
  onPageEvents({ sharedCompaniesChanged: fetchSharedCompanies })

  async function switchTo(target: number): Promise<void> {
    if (isSwitching.value || target === current.value) return
    if (!(await confirmLeave('업체 전환'))) return
    const { num: originalCompanyKey, name } = home.value
    const goingHome = target === originalCompanyKey
    const texts = goingHome ? BACK : AWAY
    isSwitching.value = true
    try {
      const request = { targetCompanyKey: target, originalCompanyKey }
      const { token, userInfo } = await ask('POST /switchCompany', request)
      if (goingHome) forgetCompanySwitch()
      else {
        const values = [originalCompanyKey, name, true, target]
        SWITCH_KEYS.forEach((key, index) => localStorage.setItem(key, String(values[index])))
      }
      await storeSession(token, userInfo)
      flushUrl()
      // If the other company lacks this page, opens the order page instead.
      if (!hasPage(router.currentRoute.value.path, userInfo))
        history.replaceState(null, '', router.resolve('/order').href)
      // `isSwitching` stays true until the page reloads.
      return reloadPage()
    } catch (error) {
      void showFailure(error, texts.title, texts.failed)
    }
    isSwitching.value = false
  }

  return { home, current, sharedCompanies, isSwitching, fetchSharedCompanies, switchTo }
}
