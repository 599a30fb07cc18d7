/*
 * Adds the support script to the page and starts its chat once three things have come together:
 * the order page is open, the company number is known and the script has provided `init`. These
 * arrive in any order, so `tryInit` is called on mounting, on script load and after each change of
 * route or company, and does nothing until all hold. The component itself renders nothing.
 */
import { defineComponent, onMounted, watch } from 'vue'
import { useRoute } from 'vue-router'
import { $globalState, pageSettings } from '@/core'
import { setHidden } from './visibility'

declare global {
  interface Window {
    KestroCS?: { init?(options: { channel: string; org: () => string; variant: string }): void }
  }
}

/** Right and bottom offsets that identify the widget's elements. */
const PLACES = ['16px 16px', '20px 140px']

/** The customer-service chat, an external script, shown on the order page once the company is known. */
export default defineComponent({
  name: 'KestroCsWidget',
  setup() {
    const { supportScript, supportKey = '' } = pageSettings().chat ?? {}
    const route = useRoute()
    const isHiddenRoute = () => route.name !== 'OrderPage'
    const org = () => String($globalState.company_bnum || '')
    let initialized = false

    function tryInit() {
      if (initialized || isHiddenRoute() || !org() || typeof window.KestroCS?.init !== 'function') return
      try {
        window.KestroCS.init({ channel: supportKey, org, variant: 'badge' })
        // Set only after `init` has returned, so that a call that throws can be repeated at the
        // next change.
        initialized = true
      } catch (error) {
        console.warn('[KestroCS] 위젯 초기화 실패:', error)
      }
    }

    function applyVisibility() {
      for (const element of document.body.children) {
        if (!(element instanceof HTMLElement)) continue
        // Only inline styles are read, so a widget element placed by a stylesheet is not
        // recognised.
        const { position, right, bottom } = element.style
        if (position === 'fixed' && PLACES.includes(`${right} ${bottom}`)) setHidden(element, isHiddenRoute())
      }
    }

    onMounted(() => {
      if (!supportScript) return
      watch([isHiddenRoute, org], () => {
        tryInit()
        applyVisibility()
      })
      const present = [...document.scripts].some((script) => script.src === supportScript)
      if (window.KestroCS || present) return tryInit()
      const script = Object.assign(document.createElement('script'), { src: supportScript, async: true })
      script.onload = tryInit
      script.onerror = () =>
        console.warn('[KestroCS] 위젯 스크립트 로드 실패 - 상담 위젯을 표시하지 않습니다.')
      document.body.append(script)
    })
    return () => null
  },
})
