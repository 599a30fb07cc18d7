/*
 * Merges the policy tables of the separate areas into one and looks up the policy of a path in it.
 * Type checks beside it stop the build when a POST is in no table, or when a repeatable path has
 * no decided `Change`. Paths in no table fall back to a default for their HTTP method.
 */
import type { Change, PathName } from '@bridge/server'
import { administrationWrites } from './administration'
import { claimWrites } from './claims'
import { companyWrites } from './company'
import { documentWrites } from './documents'
import type { AnyRetryPolicy } from './retry-policy'
import { migrationWrites } from './migration'
import { orderWrites } from './orders'
import { paymentWrites } from './payments'
import { rentalWrites } from './rentals'
import { stockWrites } from './stock'
import { virtualAccountWrites } from './virtual-accounts'

/** The retry policy of each path, see `RetryPolicy`. */
const writes = {
  ...administrationWrites,
  ...claimWrites,
  ...companyWrites,
  ...documentWrites,
  ...migrationWrites,
  ...orderWrites,
  ...paymentWrites,
  ...rentalWrites,
  ...stockWrites,
  ...virtualAccountWrites,
}

type PostName = Extract<PathName, `POST ${string}`>
/**
 * The tuple keeps `never` from distributing. Otherwise an empty list of gaps would give `never`,
 * and the check below would fail although nothing is missing.
 */
type Without<On extends string> = [On] extends [never]
  ? 'complete'
  : `"${On}" has no retry policy in app/core/http/writes`
'complete' satisfies Without<Exclude<PostName, keyof typeof writes>>

/**
 * Every PUT counts, even one with a policy of its own, along with the paths marked `'idempotent'`.
 */
type Repeatable =
  | Extract<PathName, `PUT ${string}`>
  | {
      /**
       * This works because the tables use `satisfies`, which keeps the literal `'idempotent'`
       * instead of widening it to the policy type.
       */
      [On in keyof typeof writes]: (typeof writes)[On] extends 'idempotent' ? On : never
    }[keyof typeof writes]
type Undecided<On extends PathName> = On extends unknown ? (unknown extends Change<On> ? On : never) : never
type Decided<On extends string> = [On] extends [never]
  ? 'complete'
  : `"${On}" needs edits() or overwrites() in bridge/server`
'complete' satisfies Decided<Undecided<Repeatable>>

const defaults = { GET: 'read', PUT: 'idempotent', DELETE: 'delete', POST: 'manual' } as const

/** A POST without a policy fails the type check, and is never sent twice at run time. */
export function retryPolicyOf(on: PathName): AnyRetryPolicy {
  // The table wins over the default: `POST /login` gives `'read'`, not `'manual'`.
  if (on in writes) return writes[on as keyof typeof writes]
  return defaults[on.split(' ')[0] as keyof typeof defaults]
}
