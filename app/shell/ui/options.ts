/** An option of a select: a plain value, or a record with `value` and optional label and tooltip. */
export type Option<Value> = Value | { value: Value; label?: string; title?: string; disabled?: boolean }

interface NormalOption<Value> {
  value: Value
  label: string
  title?: string
  disabled?: boolean
}

export function normalOptions<Value extends string | number>(
  options: readonly Option<Value>[],
): NormalOption<Value>[] {
  return options.map((option) =>
    typeof option === 'object' && option !== null
      ? { ...option, label: option.label ?? String(option.value) }
      : { value: option, label: String(option) },
  )
}

/** The choices plus the stored value, which other programs may have written. */
export const withCurrentValue = (choices: readonly string[], stored: string): readonly string[] =>
  !stored || choices.includes(stored) ? choices : [...choices, stored]
