declare module '@/core/screens' {
  interface Screens {
    /** Somebody signs, or brings a picture of a signature. Answers a data address, "" when the signature was taken away. */
    'signature-pad': (props?: {
      /** Who signs. */
      title?: string
      /** The signature as it is. */
      signature?: string
      confirmText?: string
      /** An empty pad is only taken where there was a signature. */
      mustSign?: boolean
    }) => string
  }
}
export {}
