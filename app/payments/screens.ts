/** The screens of this area, what they are given and what they answer. */
declare module '@/core/screens' {
  interface Screens {
    'virtual-account': () => void
    'cms-member': () => void
    'cms-withdrawal': () => void
    'cms-agreement': () => void
  }
}
export {}
