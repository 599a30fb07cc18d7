import type { ShopKey } from '@bridge/index'

/** The screens of this area, what they are given and what they answer, and what it tells the page. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    'catalog-account': (props?: {
      /** Whose login is entered at once. */
      site?: ShopKey
      onAccountsUpdated?: () => void
    }) => void
    /** Logins at the services that the central server reaches for the company. */
    'service-connections': (props?: { onApiUpdated?: () => void }) => void
  }
}

declare module '@/core/page/page-events' {
  interface PageEvents {
    /** A company shares its records with this one, or no longer. */
    sharedCompaniesChanged: void
  }
}
