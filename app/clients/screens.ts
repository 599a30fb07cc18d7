/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'client-form': () => void
    'institution-form': () => void
    'institution-types': () => void
  }
}
export {}
