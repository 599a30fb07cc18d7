import { computed, defineComponent, onMounted, watch } from 'vue'
import { useRoute } from 'vue-router'
import { $globalState, isDesktop, pageSettings } from '@/core'
import { nameWebOrigin } from './session-origin'
import { setHidden } from './visibility'

/** Root element created by the chat script, with the round button and the panel. */
const ROOT_ID = 'tevo-chat-widget-root'
const STYLE_ID = 'tevo-chat-widget-position-fix'

/** The brand's chat, an external script, for accounts with a key. */
export default defineComponent({
  name: 'TevoChatWidget',
  setup() {
    const { channelScript = '', channelKeys = {} } = pageSettings().chat ?? {}
    if (!URL.canParse(channelScript)) return () => null
    const api = `${new URL(channelScript).origin}/chat`

    const route = useRoute()
    const onLoginPage = computed(() => route.path.startsWith('/login'))
    const widgetKey = computed(() => {
      const loginId = String($globalState.id).trim().toLowerCase()
      return Object.hasOwn(channelKeys, loginId) ? channelKeys[loginId] : ''
    })
    let injectedKey = ''

    const scripts = () => [...document.scripts].filter((script) => script.src === channelScript)

    function reset() {
      for (const element of [...document.querySelectorAll(`#${ROOT_ID}`), ...scripts()]) element.remove()
      injectedKey = ''
    }

    function inject(key: string) {
      if (isDesktop()) nameWebOrigin(api, pageSettings().serverOrigin ?? '')
      fixPosition()
      const script = document.createElement('script')
      const data = { tevoChatWidget: '', key, api, position: 'bl', x: '20', y: '20' }
      Object.assign(script.dataset, data)
      script.async = true
      script.src = channelScript
      script.onerror = () =>
        console.warn('[TevoChat] 위젯 스크립트 로드 실패 - 상담 위젯을 표시하지 않습니다.')
      document.body.append(script)
      injectedKey = key
    }

    /** The login page only hides the widget, so that the same account finds it unchanged. */
    function update() {
      try {
        if (!onLoginPage.value && widgetKey.value !== injectedKey) {
          if (injectedKey || scripts().length) reset()
          if (widgetKey.value) inject(widgetKey.value)
        }
        const root = document.getElementById(ROOT_ID)
        if (root) setHidden(root, onLoginPage.value)
      } catch (error) {
        console.warn('[TevoChat] 위젯 삽입 실패:', error)
      }
    }

    onMounted(update)
    watch([onLoginPage, widgetKey], update)
    return () => null
  },
})

/** Moves the widget to the left, away from the buttons of the order page. */
function fixPosition() {
  if (document.getElementById(STYLE_ID)) return
  const style = document.createElement('style')
  style.id = STYLE_ID
  style.textContent = `#${ROOT_ID} > * { right: auto !important; }`
  document.head.append(style)
}
