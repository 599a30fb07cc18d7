import type { Component } from 'vue'

type Load = () => Promise<{ default: Component }>

/**
 * Components around the pages, loaded on first use. `AppLayout` shows the header, or the title bar where a desktop
 * window has no header; `AppRoot` shows the floating parts.
 */
export const frameParts: {
  header?: Load
  titleBar?: Load
  /** Shown over every page once a user has signed in; `perUser` parts are recreated for each user. */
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
