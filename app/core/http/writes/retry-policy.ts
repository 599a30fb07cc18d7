import type { Input, PathName, Reply } from '@bridge/server'

type Key = string | number
/** A stored record, with the response that its sender would have received. */
interface Found<Answer> {
  key: Key
  reply: Answer
}

type RequiredFields<Answer> = { [Name in keyof Answer as undefined extends Answer[Name] ? never : Name]: 1 }
type MayBeEmpty<Answer> = unknown extends Answer
  ? true
  : keyof RequiredFields<Answer> extends never
    ? true
    : false
type Stored<Answer> = Found<Answer> | (MayBeEmpty<Answer> extends true ? Key : never)

type WriteName = Exclude<PathName, `GET ${string}`>
type Rule = 'read' | 'idempotent' | 'delete' | 'manual' | 'numbered'

/**
 * What to do when the response to a request is lost:
 *
 * - `'read'`: nothing, because the request changes nothing;
 * - `'idempotent'`: send it again, with the same effect and response;
 * - `'delete'`: the same; "not found" then means that it was deleted;
 * - `'manual'`: the user checks;
 * - `'numbered'`: the caller checks or repeats it at once, with a number that the server accepts only once;
 * - a function, for a request that adds something: it finds the stored records with the same content. One that was not
 *   there before is the result of the request;
 * - `{ findEqual }`, for records without an author that colleagues add with the same content, too: the caller asks the user
 *   whose the new one is;
 * - `{ isApplied }`, for a change of a state or of a record that colleagues edit, too: whether the change is stored.
 */
type RetryPolicy<On extends WriteName> =
  | Rule
  | ((sent: Input<On>) => Promise<Stored<Reply<On>>[]>)
  | { findEqual(sent: Input<On>): Promise<Key[]> }
  | (MayBeEmpty<Reply<On>> extends true ? { isApplied(sent: Input<On>): Promise<boolean> } : never)

export type RetryPolicies = { readonly [On in WriteName]?: RetryPolicy<On> }

/** The retry policy of any path, without its types. */
export type AnyRetryPolicy =
  | Rule
  | ((sent: never) => Promise<(Found<unknown> | Key)[]>)
  | { findEqual(sent: never): Promise<Key[]> }
  | { isApplied(sent: never): Promise<boolean> }
