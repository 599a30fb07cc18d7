import { endsScan } from '@/core'

/**
 * Enter and Down move to the same column of the next row, Up to the previous one. After the last row of a dialog Enter
 * moves to the main button. An open list or calendar keeps its keys.
 */
export function moveInColumn(event: KeyboardEvent) {
  const step = { Enter: 1, ArrowDown: 1, ArrowUp: -1 }[event.key]
  const field = event.target as HTMLElement
  const cell = field.closest<HTMLElement>('td[data-typed]')
  // Enter also ends a Hangul syllable.
  if (!step || !cell || event.isComposing || event.altKey || event.ctrlKey) return
  const open = field.closest('.open')
  if (open && !(event.key === 'Enter' && open.matches('.DateField'))) return
  event.preventDefault()
  if (!open) event.stopPropagation()
  const column = [...cell.closest('table')!.querySelectorAll<HTMLElement>('td[data-typed]')].filter(
    ({ dataset }) => dataset.typed === cell.dataset.typed,
  )
  const fields = column.flatMap(
    (one) => one.querySelector<HTMLElement>(':is(input, button, select, textarea):not(:disabled)') ?? [],
  )
  let next = fields[fields.findIndex((one) => cell.contains(one)) + step]
  // The next scan would press the button.
  if (event.key === 'Enter' && !endsScan(event))
    next ??= field.closest('[data-layer]')?.querySelector('button.primary:enabled') as HTMLElement
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

/** Whether the focus moved elsewhere in the page. The calendar of a date field counts as the field. */
export const hasFocusLeft = ({ relatedTarget, currentTarget }: FocusEvent) =>
  document.hasFocus() &&
  !(currentTarget as Element).contains(relatedTarget as Element | null) &&
  !(relatedTarget as Element | null)?.closest('.DatePopup')
