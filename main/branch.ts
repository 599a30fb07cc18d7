const listeners = new Set<(id: string) => void>()
let current = 'UNKNOWN'

/** The company key that the page last handed over; "UNKNOWN" until then. */
export const branchId = () => current

/** An empty id changes nothing. */
export function setBranchId(id: unknown) {
  const text = String(id ?? '').trim()
  if (!text) return
  current = text
  if (text !== 'UNKNOWN') for (const listener of listeners) listener(text)
}

/** Hears every real id that the page hands over. */
export function onBranchId(listener: (id: string) => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
