import { settings } from '../settings'

type Headers = [name: string, value: string][]

const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).host : '')

/** The customer-service chat forbids being shown in a frame, but belongs in this page. */
export const withoutFrameAncestors = (headers: Headers): Headers =>
  headers.map(([name, value]) => {
    if (!/^content-security-policy/i.test(name)) return [name, value]
    const rules = value.split(';').filter((rule) => !rule.trim().toLowerCase().startsWith('frame-ancestors'))
    return [name, rules.join(';')]
  })

/** Lets the page read responses of the brand chat, unless the chat has a rule of its own. */
export const withPageAllowed = (headers: Headers, origin: string): Headers =>
  headers.some(([name]) => name.toLowerCase() === 'access-control-allow-origin')
    ? headers
    : [...headers, ['Access-Control-Allow-Origin', origin]]

/** Lets the two chat services run inside the main window. Responses of other hosts are not changed. */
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
