/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'client-form': () => void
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
export {}
