import type { ClientRecord } from '@bridge/server'

/** The screens of this area, what they are given and what they answer. */
declare module '@/core/dialogs/screens' {
  interface Screens {
    /** A new client, or a stored one under any of the server's spellings; answers whether it was saved. */
    'client-form': (props?: { recipient?: Partial<ClientRecord> & { id: number } }) => true
    /** All clients outside the benefit in one table; `onUpdated` hears of every save. */
    'client-grid': (props: { onUpdated: () => void }) => void
    /** Makes clients of the customers of saved orders; answers whether any were registered. */
    'bulk-match': () => true
    /** Changes the class of many clients at once; answers whether it did. */
    'bulk-target-change': () => true
    /** Answers whether one was registered. */
    'institution-form': () => true
    /** For administrators; `onUpdated` hears of every change. */
    'institution-types': (props: { onUpdated: () => void }) => void
  }
}
declare module '@/core/page/page-events' {
  interface PageEvents {
    /** Clients have come in elsewhere, for instance with a workbook. */
    'refresh-clients': void
  }
}
