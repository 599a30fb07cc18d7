import type { Change, PathName } from '@bridge/server'

/**
 * What `ask` needs for a path that `edits()`. `useForm`, `useList`, `editText` and `saveCompared` pass it to the function that saves,
 * after they have compared the record with the stored one.
 */
export interface EditRequest {
  silent: true
  edit: 'compared' | 'overwrite'
}

export const compared: EditRequest = { silent: true, edit: 'compared' }
/** For a record with a single author, or a value that the program computes: `ask('PUT /profile', fields, overwrite)`. */
export const overwrite: EditRequest = { silent: true, edit: 'overwrite' }

/** An edit without an `EditRequest` does not compile. */
export type NeedsComparison<On extends PathName> = Change<On> extends 'edit' ? true : false
