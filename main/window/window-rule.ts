/** What becomes of a window that the page wants to open. */
type WindowRule = 'child' | 'system' | 'refuse'

const SYSTEM_PROTOCOLS = ['http:', 'https:', 'mailto:', 'tel:']

/** Addresses that may be handed to the system; everything else could start a program. */
export function isSystemAddress(address: string): boolean {
  return URL.canParse(address) && SYSTEM_PROTOCOLS.includes(new URL(address).protocol)
}

/**
 * Empty and blob windows (for printing) and named windows with a size (issued documents) open inside the program,
 * without a way to the host. Every other web address belongs to the system's browser.
 */
export function windowRule(address: string, name = '', features = ''): WindowRule {
  if (!address || address.startsWith('about:blank') || address.startsWith('blob:')) return 'child'
  if (!isSystemAddress(address)) return 'refuse'
  const named = name !== '' && !name.startsWith('_')
  const sized = /\b(width|height)\s*=\s*\d/i.test(features)
  return named && sized && /^https?:/i.test(address) ? 'child' : 'system'
}
