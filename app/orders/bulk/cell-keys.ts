/**
 * The table is filled by the keyboard. Enter leads to the next field and from the last one into the next row, with Shift
 * back; Up and Down lead to the same field of the row above and below. Tab also stops at the buttons. Fields are known by
 * `data-cell`, the name of their column.
 */
export function moveBetweenCells(event: KeyboardEvent) {
  const cell = event.target as HTMLElement
  const column = cell.dataset.cell
  // While Hangul is being composed the keys belong to the input method; a calendar and a button have uses of their own.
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
