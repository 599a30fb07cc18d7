import { createApp } from 'vue'
import { globalObjectPlugin } from '@/core/plugin'
import { createPageRouter, fetchPagesAhead } from '@/core/router'
import { registerScreens } from '@/core/screens'
import { followOtherWindows, restoreSession } from '@/core/session/session'
import { guardUnsaved } from '@/core/unsaved'
import AppRoot from '@/shell/AppRoot.vue'
import { frameParts } from '@/shell/parts'
import { installTheme } from '@/shell/theme'
import { applyContentPolicy } from './content-policy'
import { listenToHost } from './host-events'
import { routes } from './routes'
import { screens } from './screens'

applyContentPolicy()
installTheme()
registerScreens(screens)
frameParts.floating.push({ load: () => import('./claims/run/BegunClaims'), perUser: true })
frameParts.floating.push({ load: () => import('./acts'), perUser: true })
await restoreSession()
followOtherWindows()
guardUnsaved()

const app = createApp(AppRoot)
const router = createPageRouter(routes)
app.use(router)
app.use(globalObjectPlugin)
listenToHost()
app.mount('#app')
// What the next page needs can wait until the first one stands: its letters, and look-ups that outlived an earlier page.
requestIdleCallback(
  () => {
    for (const weight of [400, 500, 600, 700]) void document.fonts.load(`${weight} 1em Pretendard`, 'a')
    void import('./claims/history/crawl-recovery').then((claims) => claims.installClaimCrawlRecovery())
  },
  { timeout: 2000 },
)
void fetchPagesAhead(router)
