/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'client-form': () => void
    /** Answers whether one was registered. */
    'institution-form': () => true
    /** For administrators; `onUpdated` hears of every change. */
    'institution-types': (props: { onUpdated: () => void }) => void
  }
}
export {}
