/** What a select offers: a record with `value` and optional `label`, or a plain value. */
export type Option<Value> = Value | { value: Value; label?: string; disabled?: boolean }

export interface NormalOption<Value> {
  value: Value
  label: string
  disabled?: boolean
}

export function normalOptions<Value extends string | number>(
  options: readonly Option<Value>[],
): NormalOption<Value>[] {
  return options.map((option) =>
    typeof option === 'object' && option !== null
      ? { value: option.value, label: option.label ?? String(option.value), disabled: option.disabled }
      : { value: option, label: String(option) },
  )
}
