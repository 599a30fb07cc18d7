const focusable =
  'a[href], button:not(:disabled), input:not(:disabled):not([type="hidden"]), select:not(:disabled), textarea:not(:disabled), [tabindex]:not([tabindex="-1"]), [contenteditable="true"]'

export function focusableIn(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0,
  )
}

/** Keeps the Tab key inside a container. */
export function trapTab(event: KeyboardEvent, container: HTMLElement) {
  if (event.defaultPrevented) return
  const elements = focusableIn(container)
  const first = elements[0]
  const last = elements[elements.length - 1]
  if (!first) return event.preventDefault()
  const at = document.activeElement
  if (event.shiftKey ? at === first || at === container : at === last) {
    event.preventDefault()
    ;(event.shiftKey ? last : first).focus()
  }
}
