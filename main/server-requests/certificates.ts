import tls from 'node:tls'

/** Missing in Node 20, which only development builds use. */
type Stores = {
  getCACertificates?(which: 'default' | 'system'): string[]
  setDefaultCACertificates?(certificates: string[]): void
}

let done = false

/**
 * Trusts the certificate authorities installed on this computer, because hospitals and firms may use their own. Loading
 * them is slow, so it happens with the first HTTPS request.
 */
export function trustSystemCertificates(address: string | URL) {
  if (done || !/^https:/i.test(String(address))) return
  done = true
  const { getCACertificates, setDefaultCACertificates } = tls as Stores
  if (getCACertificates && setDefaultCACertificates)
    setDefaultCACertificates([...getCACertificates('default'), ...getCACertificates('system')])
}
