/*
 * Starts the app: prepares the page and the session, mounts the Vue app, and leaves extras for
 * idle time. The order counts, because the top-level await holds back everything below it, so
 * routing and the first render begin only after the session has been restored.
 */
import { createApp } from 'vue'
import { isDesktop, isProduction, pageSettings } from '@/core'
import { globalObjectPlugin } from '@/core/page/plugin'
import { createPageRouter, fetchPagesAhead } from '@/core/page/router'
import { cleanPastedText } from '@/core/text/pasted-text'
import { registerScreens } from '@/core/dialogs/screens'
import { keepSessionAlive } from '@/core/session/refresh'
import { followOtherWindows, restoreSession } from '@/core/session/session'
import { preventStrayDrops } from '@/core/files/stray-drops'
import { guardUnsaved } from '@/core/page/unsaved'
import AppRoot from '@/shell/AppRoot.vue'
import { frameParts } from '@/shell/parts'
import { installTheme } from '@/shell/theme'
import { applyContentPolicy } from '@/content-policy'
import { listenToHost } from '@/host-events'
import { routes } from '@/routes'
import { screens } from '@/screens'

applyContentPolicy()
installTheme()
registerScreens(screens)
// The parts are registered before the mount. Their modules are imported only when `load` is
// called, not with this one.
frameParts.floating.push({ load: () => import('@/claims/run/pending-claims'), perUser: true })
frameParts.floating.push({ load: () => import('@/resume-jobs'), perUser: true })
// If this rejected, the module would stop here and nothing would be mounted.
await restoreSession()
followOtherWindows()
keepSessionAlive()
guardUnsaved()
preventStrayDrops()
cleanPastedText()

const app = createApp(AppRoot)
const router = createPageRouter(routes)
// Plugins go in before the mount, so that the first render already finds the router.
app.use(router)
app.use(globalObjectPlugin)
listenToHost()
app.mount('#app')
if (isDesktop() && isProduction) console.info('중앙 서버:', pageSettings().serverOrigin)
// Runs after the first page is shown: loads fonts, and recovers claim queries that outlived a reload.
requestIdleCallback(
  () => {
    // One weight that fails rejects the whole group, which ends in a warning rather than an
    // unhandled rejection. The timeout makes the callback run after two seconds even if the page
    // is never idle.
    Promise.all(
      [400, 500, 600, 700].map((weight) => document.fonts.load(`${weight} 1em Pretendard`, 'a')),
    ).catch(() => console.warn('Pretendard 폰트 로딩 실패, 시스템 폰트 사용'))
    void import('@/claims/history/crawl-recovery').then((claims) => claims.installClaimCrawlRecovery())
  },
  { timeout: 2000 },
)
void fetchPagesAhead(router)
