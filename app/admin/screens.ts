import type { ShopKey } from '@bridge/index'

/** The dialogs of this area with their props, and its page events. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    'catalog-account': (props?: {
      /** The shop whose login is edited first. */
      site?: ShopKey
      onAccountsUpdated?: () => void
    }) => void
    /** Connections to external services. */
    'service-connections': (props?: { onApiUpdated?: () => void }) => void
  }
}

declare module '@/core/page/page-events' {
  interface PageEvents {
    /** The list of companies that share their records has changed. */
    sharedCompaniesChanged: void
  }
}
