import { settings } from '../settings'

type Headers = [name: string, value: string][]

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).host : '')

/** The customer-service chat forbids to be shown inside another page; it is meant to be shown in this one. */
export const withoutFrameAncestors = (headers: Headers): Headers =>
  headers.map(([name, value]) => {
    if (!/^content-security-policy/i.test(name)) return [name, value]
    const kept = value.split(';').filter((rule) => !rule.trim().toLowerCase().startsWith('frame-ancestors'))
    return [name, kept.join(';')]
  })

/** The brand chat does not know the program's page by name, unless it says so itself. */
export const withPageAllowed = (headers: Headers, origin: string): Headers =>
  headers.some(([name]) => name.toLowerCase() === 'access-control-allow-origin')
    ? headers
    : [...headers, ['Access-Control-Allow-Origin', origin]]

/** Lets the two chat services run inside the main window. Every other host's answers stay as they are. */
export function chatHeaders() {
  const { channelScript, supportScript } = settings().chat
  const brand = hostOf(channelScript)
  const support = hostOf(supportScript)
  return {
    hosts: [brand, support].filter(Boolean),
    rewrite(address: string, headers: Headers, pageOrigin: string): Headers {
      const host = hostOf(address)
      if (host && host === support) return withoutFrameAncestors(headers)
      return host && host === brand ? withPageAllowed(headers, pageOrigin) : headers
    },
  }
}
