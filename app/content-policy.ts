import type { PageSettings } from '@bridge/index'
import { pageSettings } from '@/core'

/** Allows scripts only from the page and the configured services: scripts can read the session and call the host. */
export function contentPolicy({ chat, postcodeScript }: Partial<PageSettings>): string {
  const origins = [chat?.channelScript, chat?.supportScript, postcodeScript]
    .flatMap((address) => (address && URL.canParse(address) ? [new URL(address)] : []))
    .filter(({ protocol, hostname }) => protocol === 'https:' || /^(localhost|127\.0\.0\.1)$/.test(hostname))
    .map(({ origin }) => origin)
  const scripts = ["'self'", "'wasm-unsafe-eval'", ...new Set(origins)].join(' ')
  return `script-src ${scripts}; worker-src 'self' blob:; object-src 'none'; base-uri 'self'; form-action 'self'`
}

export function applyContentPolicy(): void {
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = contentPolicy(pageSettings())
  document.head.append(policy)
}
