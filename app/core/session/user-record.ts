/*
 * Derives the company key and the superadmin flag from a user record, and takes the secret fields
 * out of a copy of it, so that they can be encrypted apart from the rest.
 */
import type { StoredUserInfo } from '@bridge/server'

export type { StoredUserInfo }

/** Stored only encrypted. */
export const SECRET_FIELDS = [
  'company_certificate_pw',
  'popbill_api_key',
  'barobill_api_key',
  'thebill_api_key',
  'resident_number',
] as const

export type CompanyKey = string | number

export function companyKeyOf(user: Partial<StoredUserInfo> | null | undefined): CompanyKey {
  // With `||`, an empty key or 0 also falls through to the id.
  return user?.company_key || user?.company_id || ''
}

export function isSuperadmin(user: Partial<StoredUserInfo> | null | undefined): boolean {
  return user?.role === 'superadmin' || user?.isSuperadmin === true
}

/** `open` is the record without its secrets; `secrets` has their values in the order of `fields`. */
export function splitSecrets(user: StoredUserInfo): {
  open: StoredUserInfo
  fields: string[]
  secrets: string[]
} {
  const open = { ...user }
  const fields: string[] = []
  const secrets: string[] = []
  for (const field of SECRET_FIELDS) {
    const value = open[field]
    delete open[field]
    // By now the field is gone from `open`; an empty one enters neither list, so `fields[i]` still
    // names `secrets[i]`.
    if (value === undefined || value === null || value === '') continue
    fields.push(field)
    secrets.push(String(value))
  }
  return { open, fields, secrets }
}
