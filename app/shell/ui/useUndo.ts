/**
 * For fields that reformat their input, which breaks the browser's undo: Ctrl+Z restores the value that the field had
 * when it was focused.
 */
export function useUndo<Value>(value: () => Value, restore: (held: Value) => void) {
  let held = value()
  return {
    onFocus: () => void (held = value()),
    onKeydown(event: KeyboardEvent) {
      const isUndo = (event.ctrlKey || event.metaKey) && !event.shiftKey && event.code === 'KeyZ'
      if (!isUndo || held === value()) return
      event.preventDefault()
      restore(held)
    },
  }
}
