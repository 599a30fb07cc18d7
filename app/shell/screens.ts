declare module '@/core/dialogs/screens' {
  interface Screens {
    /** Draws or uploads a signature. Returns a data URL, "" if the signature was removed. */
    'signature-pad': (props?: {
      /** Dialog title. */
      title?: string
      /** The current signature, a data URL. */
      signature?: string
      confirmText?: string
      /** An empty pad is accepted only if there was a signature. */
      mustSign?: boolean
    }) => string
  }
}
export {}
