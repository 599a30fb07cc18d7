const listeners = new Set<(id: string) => void>()
let current = 'UNKNOWN'

/** Key of the company the user works for; "UNKNOWN" until the page reports one. */
export const branchId = () => current

/** Ignores an empty id. */
export function setBranchId(id: unknown) {
  const text = String(id ?? '').trim()
  if (!text) return
  current = text
  if (text !== 'UNKNOWN') for (const listener of listeners) listener(text)
}

/** Called for every reported id except "UNKNOWN". */
export function onBranchId(listener: (id: string) => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
