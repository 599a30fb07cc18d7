import { memoPaths } from './memos'

/** Every path of the central server that the page asks. */
export const serverPaths = {
  ...memoPaths,
}

type Paths = typeof serverPaths
/** Such as "GET /getAllFeedbacks". */
export type PathName = keyof Paths

type NamesIn<Address> = Address extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<`/${Rest}`>
  : Address extends `${string}:${infer Name}`
    ? Name
    : never

/** What a path takes: the names in its address and its own fields. The company is added to it. */
export type Input<On extends PathName> = Paths[On]['takes'] & {
  [Name in Exclude<NamesIn<On>, 'companykey'>]: number | string
}
export type Reply<On extends PathName> = Paths[On]['reply']

export * from './memos'
export { readReply, type ServerPath } from './path'
export type { Refusal } from './refusal'
