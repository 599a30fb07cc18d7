/** Where a window requested by the page opens: in the program, in the system's browser, or not at all. */
type WindowRule = 'child' | 'system' | 'refuse'

const SYSTEM_PROTOCOLS = ['http:', 'https:', 'mailto:', 'tel:']

/** URLs that the system may open. Other protocols could start programs. */
export function isSystemAddress(address: string): boolean {
  return URL.canParse(address) && SYSTEM_PROTOCOLS.includes(new URL(address).protocol)
}

/**
 * Empty and blob windows (for printing) and named windows with a size (issued documents) open in the program, without
 * access to the host. All other web pages open in the system's browser.
 */
export function windowRule(address: string, name = '', features = ''): WindowRule {
  if (!address || address.startsWith('about:blank') || address.startsWith('blob:')) return 'child'
  if (!isSystemAddress(address)) return 'refuse'
  const named = name !== '' && !name.startsWith('_')
  const sized = /\b(width|height)\s*=\s*\d/i.test(features)
  return named && sized && /^https?:/i.test(address) ? 'child' : 'system'
}
