const actions = new Map<string, () => void>()

/** Keys of the main window beside the page's own. The page's side of the window reports Ctrl+Shift+U, and only that. */
export const onShortcut = (keys: 'Ctrl+Shift+U', action: () => void) => void actions.set(keys, action)

export const pressShortcut = (keys: string) => actions.get(keys)?.()
