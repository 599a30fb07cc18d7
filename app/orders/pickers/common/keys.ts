/** The list is being asked: what was pressed meanwhile is meant for its answer. */
let isWaiting = false
let isPressed = false

async function enterList(picker: HTMLElement, search: HTMLElement) {
  isWaiting = true
  isPressed = false
  while (picker.isConnected && picker.querySelector('[aria-busy=true]'))
    await new Promise(requestAnimationFrame)
  isWaiting = false
  if (document.activeElement !== search) return
  const first = picker.querySelector<HTMLElement>('tbody tr[tabindex]')
  first?.focus()
  if (isPressed) first?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
}

/**
 * A picker works by the keyboard alone: type, Enter, arrows, Enter. Down leads from the search box into the list, Up from
 * its first row back, and whoever types in the list begins a new search.
 */
export function moveByKeys(event: KeyboardEvent) {
  const picker = event.currentTarget as HTMLElement
  const target = event.target as HTMLElement
  const search = picker.querySelector<HTMLInputElement>('[role=searchbox]')
  const first = picker.querySelector<HTMLElement>('tbody tr[tabindex]')
  if (target === search && event.key === 'Enter' && isWaiting) isPressed = true
  else if (target === search && event.key === 'ArrowDown') void enterList(picker, search)
  else if (target === first && event.key === 'ArrowUp') search?.focus()
  else {
    const types = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey
    // The character itself still goes into the search box.
    if (types && target.matches('tbody tr')) search?.select()
    return
  }
  event.preventDefault()
}
