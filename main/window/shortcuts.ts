const actions = new Map<string, () => void>()

/** Shortcuts of the host. `page-side.ts` reports only Ctrl+Shift+U. */
export const onShortcut = (keys: 'Ctrl+Shift+U', action: () => void) => void actions.set(keys, action)

export const pressShortcut = (keys: string) => actions.get(keys)?.()
