import type { ClientRecord } from '@bridge/server'

/** The screens of this area, with their props and results. `true` means that something was saved. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** Registers a client, or edits the `recipient`, which may use any of the server's field names. */
    'client-form': (props?: { recipient?: Partial<ClientRecord> & { id: number } }) => true
    /** Edits all non-benefit clients in one table. */
    'client-grid': (props: { onUpdated: () => void }) => void
    /** Registers customers of saved orders as clients. */
    'bulk-match': () => true
    /** Changes the class of many clients at once. */
    'bulk-target-change': () => true
    /** Registers a partner institution. */
    'institution-form': () => true
    /** Manages the kinds of institutions. For administrators. */
    'institution-types': (props: { onUpdated: () => void }) => void
  }
}
declare module '@/core/page/page-events' {
  interface PageEvents {
    /** Clients were added on another page, for instance by an import. */
    'refresh-clients': void
  }
}
