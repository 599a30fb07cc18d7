/**
 * Keyboard navigation in the table. Enter moves to the next field or row, Shift+Enter back, and Up and Down within the
 * column. Tab also stops at buttons. `data-cell` of a field is the name of its column.
 */
export function moveBetweenCells(event: KeyboardEvent) {
  const cell = event.target as HTMLElement
  const column = cell.dataset.cell
  // The input method uses the keys while Hangul is being composed. An open calendar uses them, too.
  if (!column || event.isComposing || event.defaultPrevented || event.ctrlKey || event.altKey) return
  const isButton = cell instanceof HTMLButtonElement
  const isNumber = cell instanceof HTMLInputElement && cell.type === 'number'

  let next: HTMLElement | undefined
  if (event.key === 'Enter' && !isButton) next = neighbour(event, '[data-cell]', event.shiftKey ? -1 : 1)
  else if (event.key === 'ArrowDown' && !isNumber) next = neighbour(event, `[data-cell="${column}"]`, 1)
  else if (event.key === 'ArrowUp' && !isNumber) next = neighbour(event, `[data-cell="${column}"]`, -1)
  else return
  event.preventDefault()
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

function neighbour({ currentTarget, target }: KeyboardEvent, cells: string, step: 1 | -1) {
  const all = [...(currentTarget as HTMLElement).querySelectorAll<HTMLElement>(`${cells}:enabled`)]
  return all[all.indexOf(target as HTMLElement) + step]
}
