import type { Input, PathName, Reply } from '@bridge/server'

type Key = string | number
/** A record that is there, with the reply that its sender would have got. */
interface Found<Answer> {
  key: Key
  reply: Answer
}

type Promised<Answer> = { [Name in keyof Answer as undefined extends Answer[Name] ? never : Name]: 1 }
type MaySayNothing<Answer> = unknown extends Answer
  ? true
  : keyof Promised<Answer> extends never
    ? true
    : false
type There<Answer> = Found<Answer> | (MaySayNothing<Answer> extends true ? Key : never)

type WriteName = Exclude<PathName, `GET ${string}`>

/**
 * What is done when nobody says what became of a request:
 *
 * - `'read'` it changes nothing;
 * - `'idempotent'` it says how things shall be, so that sent twice is sent once, its reply included;
 * - `'delete'` the same, and what is no longer there has been removed;
 * - `'manual'` only the user can say, or the caller, by a number of its own that the server takes once;
 * - a look: it adds something, and this finds the records that say the same. What is there afterwards and was not before
 *   is the one whose answer was lost;
 * - `{ isApplied }`: it changes a state, or a record that colleagues change, too; this says whether things are as they were to be.
 */
type RetryPolicy<On extends WriteName> =
  | 'read'
  | 'idempotent'
  | 'delete'
  | 'manual'
  | ((sent: Input<On>) => Promise<There<Reply<On>>[]>)
  | (MaySayNothing<Reply<On>> extends true ? { isApplied(sent: Input<On>): Promise<boolean> } : never)

export type RetryPolicies = { readonly [On in WriteName]?: RetryPolicy<On> }

/** The same for every path, as the program sees it. */
export type AnyRetryPolicy =
  | 'read'
  | 'idempotent'
  | 'delete'
  | 'manual'
  | ((sent: never) => Promise<(Found<unknown> | Key)[]>)
  | { isApplied(sent: never): Promise<boolean> }
