/*
 * Builds the route table, in which addresses lead either to a page or to another address. Pages
 * come from `pages` as loaders, so the table is built without loading any page component. `page`
 * turns a source into a route's component, and `kept` adds the flag that keeps the page's state.
 * In a development build the gallery is appended to the same array while the module is evaluated,
 * so an importer already finds it there.
 */
import type { RouteRecordRaw } from 'vue-router'
import { isTokenValid } from '@/core'
import type { ScreenSource } from '@/core/dialogs/screens'
import { pages } from '@/screens'

/**
 * Merges these fields into vue-router's own `RouteMeta`, so that a misspelled flag in a route
 * below is a type error.
 */
declare module 'vue-router' {
  interface RouteMeta {
    hideHeader?: boolean
    /** Keeps the page's state while others are shown. */
    keepAlive?: boolean
    /** False: accessible without a valid token. */
    requiresAuth?: boolean
  }
}

/**
 * Returns an object to spread into a route record. A source is either the loader itself or an
 * object that holds it in `load`; vue-router calls the loader on the first visit.
 */
const page = (source: ScreenSource) => ({ component: typeof source === 'function' ? source : source.load })

/** A page that keeps its state while the session lasts. */
const kept = (path: string, name: string, source: ScreenSource): RouteRecordRaw => ({
  path,
  name,
  ...page(source),
  meta: { keepAlive: true },
})

/**
 * The redirect of `/` is a function because the token must be checked at each visit. A fixed
 * string would freeze the answer at the moment this module loads.
 */
export const routes: RouteRecordRaw[] = [
  { path: '/', redirect: () => (isTokenValid() ? '/order' : '/login') },
  {
    path: '/login',
    name: 'LoginPage',
    ...page(pages.LoginPage),
    meta: { hideHeader: true, requiresAuth: false },
  },
  kept('/order', 'OrderPage', pages.OrderPage),
  { path: '/inventory', redirect: '/productlist' },
  kept('/productlist', 'ProductList', pages.ProductList),
  kept('/rental', 'Rental', pages.RentalPage),
  kept('/payment', 'PaymentPage', pages.PaymentPage),
  kept('/claim', 'ClaimPage', pages.ClaimPage),
  kept('/claim/list', 'ClaimListPage', pages.ClaimListPage),
  kept('/claim/group', 'ClaimGroup', pages.ClaimGroup),
  kept('/claim/dashboard', 'CareDashboardPage', pages.CareDashboardPage),
  kept('/claim/diabetes', 'DiabetesDashboardPage', pages.DiabetesDashboardPage),
  kept('/claim/assistive', 'AssistiveDeviceDashboardPage', pages.AssistiveDeviceDashboardPage),
  { path: '/claim/assistive-workspace', redirect: '/claim/assistive' },
  { path: '/claim/workspace', redirect: '/claim/diabetes' },
  kept('/account', 'AccountPage', pages.AccountPage),
  kept('/manage/company', 'ManageInstitutions', pages.ManageInstitutions),
  kept('/manage/client', 'ManageClient', pages.ManageClient),
  kept('/manage/migration', 'ManageMigration', pages.ManageMigration),
  kept('/manage/data', 'ManageData', pages.ManageData),
  kept('/manage/system', 'ManageSystem', pages.ManageSystem),
  kept('/manage/partner', 'ManagePartnerOrder', pages.PartnerOrderPage),
  kept('/announcement', 'AnnouncementPage', pages.AnnouncementPage),
  kept('/intake', 'IntakePage', pages.IntakePage),
  { path: '/partner', redirect: '/partner/orders' },
  {
    path: '/partner/orders',
    name: 'PartnerOrderPage',
    ...page(pages.PartnerOrderPage),
    meta: { hideHeader: true },
  },
]

// The gallery of all shared components, for developers.
if (import.meta.env.DEV) {
  // Vite replaces `import.meta.env.DEV` with `false` in a production build, so the branch drops
  // out together with its import.
  routes.push({
    path: '/gallery',
    component: () => import('@/shell/gallery/GalleryPage.vue'),
    meta: { hideHeader: true, requiresAuth: false },
  })
}
