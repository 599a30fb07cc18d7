/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'rental-detail': () => void
    'oxygen-history': () => void
    'oxygen-replacement': () => void
  }
}
export {}
