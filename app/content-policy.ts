import type { PageSettings } from '@bridge/index'
import { pageSettings } from '@/core'

/**
 * Which scripts may run beside the page's own, which hold the session and the way to the host: those of the configured
 * services and no others.
 */
export function contentPolicy({ chat, postcodeScript }: Partial<PageSettings>): string {
  const origins = [chat?.channelScript, chat?.supportScript, postcodeScript]
    .flatMap((address) => (address && URL.canParse(address) ? [new URL(address)] : []))
    .filter(({ protocol, hostname }) => protocol === 'https:' || /^(localhost|127\.0\.0\.1)$/.test(hostname))
    .map(({ origin }) => origin)
  const scripts = ["'self'", "'wasm-unsafe-eval'", ...new Set(origins)].join(' ')
  return `script-src ${scripts}; worker-src 'self' blob:; object-src 'none'; base-uri 'self'`
}

export function applyContentPolicy(): void {
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = contentPolicy(pageSettings())
  document.head.append(policy)
}
