import { ref, watch, type Ref } from 'vue'
import { CLAIM_SORT_OPTIONS, type ClaimSortKey } from '../history'

/** How staff like to see the claim form; it stays so for every order. */
function kept<Value>(
  name: string,
  read: (stored: string) => Value,
  write: (value: Value) => string,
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

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export const useSortKey = () =>
  kept<ClaimSortKey>(
    'oxygenClaimSortKey',
    (stored) => CLAIM_SORT_OPTIONS.find(({ value }) => value === stored)?.value ?? 'default',
    String,
  )

const MANY = 200
export const useCollapsedGroups = () =>
  kept<string[]>(
    'oxygenClaimCollapsedGroups',
    (stored) => {
      const list = parsed(stored)
      return Array.isArray(list) ? list.filter((key) => typeof key === 'string').slice(-MANY) : []
    },
    (keys) => JSON.stringify(keys.slice(-MANY)),
  )

export const OPEN_SECTIONS = { patient: true, device: true, usage: true, issuance: false, tests: false }
export type SectionName = keyof typeof OPEN_SECTIONS
export const useOpenSections = () =>
  kept<Record<SectionName, boolean>>(
    'oxygenClaimFormSections',
    (stored) => {
      const known = parsed(stored)
      const sections = { ...OPEN_SECTIONS }
      if (typeof known !== 'object' || known === null || Array.isArray(known)) return sections
      for (const name of Object.keys(sections) as SectionName[]) {
        const value = (known as Record<string, unknown>)[name]
        if (typeof value === 'boolean') sections[name] = value
      }
      return sections
    },
    (sections) => JSON.stringify(sections),
  )
