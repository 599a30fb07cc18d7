import { pause } from '@/core'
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
  if (event.key === 'Enter')
    next ??= field.closest('[data-layer]')?.querySelector('button.primary:enabled') as HTMLElement
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

const PAUSE_AFTER_CHARACTER_MS = 500
/** After Enter and Space, which press buttons. The second press of a double one comes sooner. */
const PAUSE_AFTER_PRESS_MS = 250
let typingEnds = 0

/** Whether the key writes a character. Space may also press a button, and "Process" is a key of an input method. */
export const isTyping = ({ key, code, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  (key === 'Process' ? code !== 'Enter' : key.length === 1 && key !== ' ') && !ctrlKey && !altKey && !metaKey

function onKeydown(event: KeyboardEvent) {
  const { key, code, repeat, timeStamp } = event
  const isEnter = key === 'Enter' || code === 'Enter'
  if (isTyping(event)) typingEnds = timeStamp + PAUSE_AFTER_CHARACTER_MS
  else if (isEnter || key === ' ') typingEnds = timeStamp + PAUSE_AFTER_PRESS_MS
  // A held Enter would also press what it has opened. In texts it adds lines.
  const field = event.composedPath()[0] as HTMLElement
  if (!isEnter || !repeat || field.matches('textarea') || field.isContentEditable) return
  event.preventDefault()
  event.stopImmediatePropagation()
}
addEventListener('keydown', onKeydown, true)
// The hand has left the keyboard.
addEventListener('pointerdown', () => (typingEnds = 0), true)
// The scanner withholds the keydown of quickly typed characters outside fields.
addEventListener(
  'keyup',
  (event) => {
    if (isTyping(event)) typingEnds = event.timeStamp + PAUSE_AFTER_CHARACTER_MS
  },
  true,
)

/** Focuses the button of a new message once the user has stopped typing: keys meant for a field must not press it. */
export async function focusAfterTyping(button: HTMLElement) {
  const frame = document.activeElement
  for (let rest; (rest = typingEnds - performance.now()) > 0;) await pause(rest)
  if (document.activeElement === frame) button.focus()
}

/** Whether the focus moved elsewhere in the page. The calendar of a date field counts as the field. */
export const hasFocusLeft = ({ relatedTarget, currentTarget }: FocusEvent) =>
  document.hasFocus() &&
  !(currentTarget as Element).contains(relatedTarget as Element | null) &&
  !(relatedTarget as Element | null)?.closest('.DatePopup')
