import tls from 'node:tls'

/** What Node 20, on which only developers run the program, does not have. */
type Stores = {
  getCACertificates?(which: 'default' | 'system'): string[]
  setDefaultCACertificates?(certificates: string[]): void
}

let done = false

/**
 * A hospital's or firm's network may sign with an authority of its own, which its computers know: it counts here as in
 * every other program. Reading them all takes a moment, so that it waits for the first encrypted request.
 */
export function trustSystemCertificates(address: string | URL) {
  if (done || !/^https:/i.test(String(address))) return
  done = true
  const { getCACertificates, setDefaultCACertificates } = tls as Stores
  if (getCACertificates && setDefaultCACertificates)
    setDefaultCACertificates([...getCACertificates('default'), ...getCACertificates('system')])
}
