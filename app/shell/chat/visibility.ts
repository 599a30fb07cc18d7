const displays = new WeakMap<HTMLElement, string>()

/** Hides an element of an external script, or restores its display style. */
export function setHidden(element: HTMLElement, hidden: boolean): void {
  if (hidden === displays.has(element)) return
  if (hidden) displays.set(element, element.style.display)
  element.style.display = hidden ? 'none' : (displays.get(element) ?? '')
  if (!hidden) displays.delete(element)
}
