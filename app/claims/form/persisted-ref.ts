import { ref, watch, type Ref } from 'vue'

/** How staff like to see a claim form; it stays so for every order. */
export function persistedRef<Value>(
  name: string,
  read: (stored: string) => Value,
  write: (value: Value) => string = (value) => JSON.stringify(value),
): Ref<Value> {
  let stored = ''
  try {
    stored = localStorage.getItem(name) ?? ''
  } catch {
    // Without a store it begins as usual.
  }
  const value = ref(read(stored)) as Ref<Value>
  watch(
    value,
    (now) => {
      try {
        localStorage.setItem(name, write(now))
      } catch {
        // It counts until the form closes.
      }
    },
    { deep: true },
  )
  return value
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Which sections of a form are open, as they were left; only what the form knows and only yes or no is taken. */
export const useOpenSections = <Name extends string>(name: string, usual: Record<Name, boolean>) =>
  persistedRef(name, (stored) => {
    const known = parseJson(stored)
    const sections = { ...usual }
    if (typeof known !== 'object' || known === null || Array.isArray(known)) return sections
    for (const section of Object.keys(usual) as Name[]) {
      const value = (known as Record<string, unknown>)[section]
      if (typeof value === 'boolean') sections[section] = value
    }
    return sections
  })
