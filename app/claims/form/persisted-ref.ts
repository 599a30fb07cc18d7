import { ref, watch, type Ref } from 'vue'

/** A view setting that this computer remembers. */
export function persistedRef<Value>(
  name: string,
  read: (stored: string) => Value,
  write: (value: Value) => string = (value) => JSON.stringify(value),
): Ref<Value> {
  let stored = ''
  try {
    stored = localStorage.getItem(name) ?? ''
  } catch {
    // Without storage the default applies.
  }
  const value = ref(read(stored)) as Ref<Value>
  watch(
    value,
    (now) => {
      try {
        localStorage.setItem(name, write(now))
      } catch {
        // Without storage the setting applies until the form closes.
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

/** Which sections of a form are open. Stored values that are unknown or invalid are ignored. */
export const useOpenSections = <Name extends string>(name: string, defaults: Record<Name, boolean>) =>
  persistedRef(name, (stored) => {
    const known = parseJson(stored)
    const sections = { ...defaults }
    if (typeof known !== 'object' || known === null || Array.isArray(known)) return sections
    for (const section of Object.keys(defaults) as Name[]) {
      const value = (known as Record<string, unknown>)[section]
      if (typeof value === 'boolean') sections[section] = value
    }
    return sections
  })
