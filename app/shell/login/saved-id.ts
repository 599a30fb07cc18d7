/** The checkbox "아이디 저장" and the saved id; both outlast sessions. */
export function savedId(): { id: string; on: boolean } {
  const on = localStorage.getItem('saveIdChecked') === 'true'
  return { on, id: (on && localStorage.getItem('savedLoginId')) || '' }
}

export function storeChoice(on: boolean): void {
  if (on) localStorage.setItem('saveIdChecked', 'true')
  else localStorage.removeItem('saveIdChecked')
}

export function storeId(id: string, on: boolean): void {
  storeChoice(on)
  if (on) localStorage.setItem('savedLoginId', id)
  else localStorage.removeItem('savedLoginId')
}
