/** URLs and keys of external services, published by the host or browser edition as `window.corvantaSettings`. */
export interface PageSettings {
  /** Origin of the central server, such as "https://server.example"; the API base is this + "/api". */
  serverOrigin: string
  /** Brand site, for finding products by supplier code. */
  brandSite: string
  /** Origin of the image storage. */
  imageStorage: string
  /** Chat widgets; one without a script is not shown. */
  chat?: {
    /** The customer-service chat on the order page, and the channel that it opens. */
    supportScript?: string
    supportKey?: string
    /** The brand's chat, for the login ids that have a key. */
    channelScript?: string
    channelKeys?: Record<string, string>
  }
  /** Search script of the postcode service. */
  postcodeScript?: string
  /** Authorisation server of the Kakao login and the key of the program's Kakao app, for when the central server is slow. */
  kakao?: { host: string; key: string }
  /** The insurer's public web site, whose notices the program opens for reading. */
  insurerSite?: string
  /** The maker's web site and phone number, shown on the login page where they are known. */
  homepage?: string
  contactPhone?: string
  /** The initial password of new manufacturer accounts, if the central server does not return one. */
  firstPassword?: string
}

declare global {
  interface Window {
    corvantaSettings?: PageSettings
  }
}
