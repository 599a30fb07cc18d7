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
 * - `'reads'` it changes nothing;
 * - `'again'` it says how things shall be, so that sent twice is sent once, its reply included;
 * - `'removes'` the same, and what is no longer there has been removed;
 * - `'tell'` only the user can say, or the caller, by a number of its own that the server takes once;
 * - a look: it adds something, and this finds the records that say the same. What is there afterwards and was not before
 *   is the one whose answer was lost;
 * - `{ isSo }`: it changes a state, or a record that colleagues change, too; this says whether things are as they were to be.
 */
type WhenUnanswered<On extends WriteName> =
  | 'reads'
  | 'again'
  | 'removes'
  | 'tell'
  | ((sent: Input<On>) => Promise<There<Reply<On>>[]>)
  | (MaySayNothing<Reply<On>> extends true ? { isSo(sent: Input<On>): Promise<boolean> } : never)

export type Writes = { readonly [On in WriteName]?: WhenUnanswered<On> }

/** The same for every path, as the program sees it. */
export type AnyLine =
  | 'reads'
  | 'again'
  | 'removes'
  | 'tell'
  | ((sent: never) => Promise<(Found<unknown> | Key)[]>)
  | { isSo(sent: never): Promise<boolean> }
