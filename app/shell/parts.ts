import type { Component } from 'vue'

type Load = () => Promise<{ default: Component }>

/**
 * What stands around the pages, each loaded when it is first needed. The header and the title bar (shown in its place
 * where the desktop window has no header) belong to `AppLayout`; the floating parts to `AppRoot`.
 */
export const frameParts: {
  header?: Load
  titleBar?: Load
  /** Parts over every page, mounted once a user has signed in; `perUser` ones start afresh with each user. */
  floating: { load: Load; perUser: boolean }[]
} = {
  header: () => import('./header/HeaderComponent.vue'),
  titleBar: () => import('./header/TitleBar.vue'),
  floating: [
    { load: () => import('./panels/ClaimHistoryFloatingPanel.vue'), perUser: true },
    { load: () => import('./panels/OrderTrashFloatingPanel.vue'), perUser: true },
    { load: () => import('./chat/KestroCsWidget'), perUser: false },
    { load: () => import('./chat/TevoChatWidget'), perUser: false },
  ],
}
