/** The box "아이디 저장" and the id that goes with it; both outlive every session. */
export function savedId(): { id: string; on: boolean } {
  const on = localStorage.getItem('saveIdChecked') === 'true'
  return { on, id: (on && localStorage.getItem('savedLoginId')) || '' }
}

export function keepChoice(on: boolean): void {
  if (on) localStorage.setItem('saveIdChecked', 'true')
  else localStorage.removeItem('saveIdChecked')
}

export function keepId(id: string, on: boolean): void {
  keepChoice(on)
  if (on) localStorage.setItem('savedLoginId', id)
  else localStorage.removeItem('savedLoginId')
}
