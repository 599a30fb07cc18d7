const isCut = ({ clientWidth, clientHeight, scrollWidth, scrollHeight }: Element) =>
  clientWidth > 0 && (scrollWidth > clientWidth || scrollHeight > clientHeight + 4)

/** Shows the truncated text of a table cell in full as a tooltip. */
export function showCutText(event: MouseEvent) {
  const cell = (event.target as Element).closest('td')
  if (!cell || cell.classList.contains('blurred')) return
  if (!cell.querySelector('[title]') && [cell, ...cell.querySelectorAll('*')].some(isCut)) {
    cell.title = cell.innerText.trim() || (cell.querySelector('input')?.value ?? '')
  } else cell.removeAttribute('title')
}
