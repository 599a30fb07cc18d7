/*
 * Remembers how the user arranged the claim list and form, replacing stored values that no longer
 * fit with defaults.
 */
import { parseJson, persistedRef, useOpenSections } from '../../form/persisted-ref'
import { CLAIM_SORT_OPTIONS, type ClaimSortKey } from '../history'

export const useSortKey = () =>
  persistedRef<ClaimSortKey>(
    'oxygenClaimSortKey',
    (stored) => CLAIM_SORT_OPTIONS.find(({ value }) => value === stored)?.value ?? 'default',
    String,
  )

const MANY = 200
export const useCollapsedGroups = () =>
  persistedRef<string[]>(
    'oxygenClaimCollapsedGroups',
    (stored) => {
      // Anything but a list of strings is discarded. The last 200 keys are kept, so of 203 the
      // first three go.
      const list = parseJson(stored)
      return Array.isArray(list) ? list.filter((key) => typeof key === 'string').slice(-MANY) : []
    },
    (keys) => JSON.stringify(keys.slice(-MANY)),
  )

const USUAL = { patient: true, device: true, usage: true, issuance: false, tests: false }
export const useFormSections = () => useOpenSections('oxygenClaimFormSections', USUAL)
