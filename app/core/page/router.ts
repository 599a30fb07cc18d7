import {
  createRouter,
  createWebHashHistory,
  createWebHistory,
  type RouteRecordRaw,
  type Router,
} from 'vue-router'
import { $dialog } from '../dialogs/dialog'
import { isDesktop } from '../environment'
import { deferUrlUpdates } from '../files/deferred-url'
import { dismissAllLayers } from '../dialogs/layers'
import { currentOperation } from '../http/operation'
import { pageName, setRouter } from './navigation'
import { toaster } from '../dialogs/notify'
import { consumeAppUpdateNotice } from '../session/app-update'
import { dismissNoticeOnLoginPage } from '../session/expired'
import { awaitsCompany } from '../session/session'
import { isTokenValid } from '../session/token'

/** The path to redirect to; undefined lets the navigation pass. */
export function guard(to: { path: string; meta: { requiresAuth?: boolean } }, signedIn: boolean) {
  if (to.path === '/login') return signedIn ? '/order' : undefined
  return signedIn || to.meta.requiresAuth === false ? undefined : '/login'
}

/** The first page requests its rows before other pages are preloaded. */
const PRELOAD_DELAY_MS = 1000

/** Preloads the code of all pages one by one while the browser is idle, so that each page opens at once. */
export async function fetchPagesAhead(router: Router): Promise<void> {
  await router.isReady()
  await new Promise((passed) => setTimeout(passed, PRELOAD_DELAY_MS))
  for (const { components } of router.getRoutes()) {
    const page = components?.default
    if (typeof page !== 'function') continue
    await new Promise((idle) => requestIdleCallback(idle))
    // Opening the page tries again and reports an error.
    await Promise.resolve((page as () => unknown)()).catch(() => {})
  }
}

export function createPageRouter(routes: RouteRecordRaw[]): Router {
  const history = deferUrlUpdates(isDesktop() ? createWebHashHistory() : createWebHistory())
  const router = createRouter({ history, routes })
  const updateCheck = consumeAppUpdateNotice()

  router.beforeEach(async (to) => {
    const operation = currentOperation()
    if (operation) operation.page = pageName(to)
    await updateCheck
    return guard(to, isTokenValid() && !awaitsCompany())
  })
  router.afterEach((to, from) => {
    if (to.path !== '/login') return
    dismissNoticeOnLoginPage()
    if (from.matched.length === 0) return
    dismissAllLayers()
    void toaster.clear()
  })
  router.onError((error) => {
    console.error('화면 이동 실패:', error)
    const text = '화면을 불러오지 못했습니다. 새로고침한 뒤 다시 시도해주세요.'
    void $dialog.alert('error', '불러오기 실패', text)
  })
  setRouter(router)
  return router
}
