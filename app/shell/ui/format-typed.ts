import { caretAfter } from './number-text'

/**
 * Formats the text of a field while the user types, and keeps the cursor before the same characters. For `input` and
 * `compositionend`: writing into an open Hangul syllable would repeat it, so that the result is null until it is complete.
 */
export function formatTyped(event: Event, format: (text: string) => string): string | null {
  const field = event.target as HTMLInputElement
  const typed = field.value
  const text = format(typed)
  if (text === typed) return text
  if ((event as InputEvent).isComposing) return null
  const at = field.selectionStart ?? typed.length
  const right = [...typed.slice(at)].filter((one) => /[^-,]/.test(format(one))).length
  const caret = text.length === typed.length ? at : caretAfter(right, text)
  field.value = text
  field.setSelectionRange(caret, caret)
  return text
}
