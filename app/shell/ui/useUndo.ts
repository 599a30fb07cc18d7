/**
 * For a field that writes what is typed in its own way, which takes the browser's undo away: Ctrl+Z brings back what the
 * field held when it was entered.
 */
export function useUndo<Value>(value: () => Value, bringBack: (held: Value) => void) {
  let held = value()
  return {
    onFocus: () => void (held = value()),
    onKeydown(event: KeyboardEvent) {
      const isUndo = (event.ctrlKey || event.metaKey) && !event.shiftKey && event.code === 'KeyZ'
      if (!isUndo || held === value()) return
      event.preventDefault()
      bringBack(held)
    },
  }
}
