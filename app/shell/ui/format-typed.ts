/**
 * For fields that change their text while the user types: writes the formatted text and keeps the cursor before the same
 * characters. To be called on `input` and `compositionend`. Null while a Hangul syllable is open, which writing would repeat.
 */
export function formatTyped(event: Event, format: (text: string) => string): string | null {
  if ((event as InputEvent).isComposing) return null
  const field = event.target as HTMLInputElement
  const typed = field.value
  const text = format(typed)
  if (text === typed) return text
  const lengthOf = (part: string) => part.replaceAll('-', '').length
  const right = lengthOf(format(typed.slice(field.selectionStart ?? typed.length)))
  let caret = text.length
  while (caret > 0 && lengthOf(text.slice(caret)) < right) caret--
  field.value = text
  field.setSelectionRange(caret, caret)
  return text
}
