import { stableStringify } from '../content'
import { $dialog } from '../dialogs/dialog'
import { dialogParagraph, dialogSpacedParagraph, dialogTable } from '../dialogs/dialog-html'
import { isDemoAccount } from '../session/global-state'
import { compared, type EditRequest } from './edits'
import { isCanceled } from './error'
import { isOutcomeUnknown } from './write'

type Line = Record<string, unknown>
const isRecord = (value: unknown): value is Line =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Blob)
const isLines = (value: unknown): value is Line[] => Array.isArray(value) && value.every(isRecord)

/**
 * Without what a server may write differently: `" 서울 "` → `"서울"`, `"5.00"` → `"5"`, null → `""`. A 0 is not empty: otherwise a
 * colleague's value would replace a typed 0.
 */
function withoutNotation(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNotation)
  if (isRecord(value)) {
    const filled = Object.entries(value).map(([name, part]) => [name, withoutNotation(part)])
    return Object.fromEntries(filled.filter(([, part]) => part !== ''))
  }
  if (value instanceof Blob) return value
  return String(value ?? '')
    .trim()
    .replace(/^(-?\d+)(\.\d*?)0*$/, (_, whole, decimals) => whole + (decimals === '.' ? '' : decimals))
}
const contentOf = (value: unknown) => stableStringify(withoutNotation(value))
export const isAlike = (one: unknown, other: unknown) => one === other || contentOf(one) === contentOf(other)
const isSame = (one: unknown, other: unknown) =>
  one === other || stableStringify(one) === stableStringify(other)

/**
 * The lines of `mine` without those removed by `theirs`, then the ones added by `theirs`. Null when both changed the same line,
 * or when equal lines can't be told apart.
 */
function mergeLines(base: readonly Line[], mine: readonly Line[], theirs: readonly Line[]): Line[] | null {
  const contentsOf = (lines: readonly Line[]) => lines.map(contentOf).filter((content) => content !== '{}')
  const lists = [base, mine, theirs].map(contentsOf)
  const [before, here, there] = lists.map((contents) => new Set(contents))
  if (lists.some(({ length }, at) => length > [before, here, there][at].size)) return null
  const isAdded = (content: string | undefined) => !before.has(content)
  const hasDifferent = [...here].some((one) => isAdded(one) && !there.has(one))
  const added = theirs.filter((line) => isAdded(contentOf(line)) && !here.has(contentOf(line)))
  const isChangedByBoth = [...before].some((content) => !here.has(content) && !there.has(content))
  if (isChangedByBoth && (hasDifferent || added.length)) return null
  return [
    ...mine.filter((line) => isAdded(contentOf(line)) || there.has(contentOf(line))),
    ...added.filter((line) => contentOf(line) !== '{}'),
  ]
}

/**
 * Three-way merge of a record. Each field is taken from `mine` where it differs from `base`, else from `theirs`. Lists of records
 * merge line by line, other objects as a whole. `conflicts` names the fields that both changed differently; `merged` has them as in
 * `mine`. The returned `base` is the one for the next merge: there a conflict stays open until the record is stored.
 */
export function mergeEdits<Fields extends object>(base: Fields, mine: Fields, theirs: Fields) {
  const merged = { ...theirs }
  const next = { ...theirs }
  const conflicts: (keyof Fields)[] = []
  for (const name of Object.keys(mine) as (keyof Fields)[]) {
    const [before, here, there] = [base[name], mine[name], theirs[name]]
    const isChangedThere = !isAlike(there, before)
    if (isSame(here, before) || (isChangedThere && isAlike(here, before))) continue
    merged[name] = here
    if (!isChangedThere || isAlike(there, here)) continue
    const lines = [before, here, there].every(isLines) && mergeLines(before as [], here as [], there as [])
    if (lines) {
      merged[name] = lines as never
      continue
    }
    conflicts.push(name)
    next[name] = before
  }
  return { merged, conflicts, base: next }
}

/** A field that two people changed differently. */
export interface Conflict {
  label: string
  theirs: unknown
  mine: unknown
}

/** `mergeEdits` for `saveCompared`, which asks about the fields by their `labels`. */
export function compareEdits<Fields extends object>(
  labels: Readonly<Record<keyof Fields, string>>,
  base: Fields,
  mine: Fields,
  theirs: Fields,
) {
  const { merged, conflicts } = mergeEdits(base, mine, theirs)
  const conflictOf = (name: keyof Fields): Conflict => ({
    label: labels[name],
    theirs: theirs[name],
    mine: mine[name],
  })
  return { merged, conflicts: conflicts.map(conflictOf) }
}

/** Refuses an edit of a record that is no longer stored. */
export const DELETED_ELSEWHERE = '다른 사용자가 이미 삭제한 내용입니다.'

function written(value: unknown): string {
  if (typeof value === 'boolean') return value ? '예' : '아니오'
  if (isRecord(value)) return Object.values(value).filter(Boolean).map(written).join(' ')
  if (Array.isArray(value)) return value.map(written).join(', ')
  const text = String(value ?? '').trim()
  return text.startsWith('data:') ? '이미지' : text
}
function shown(value: unknown, other: unknown): string {
  const isElsewhere = (line: unknown) => Array.isArray(other) && other.some((one) => isAlike(one, line))
  const text = written(Array.isArray(value) ? value.filter((line) => !isElsewhere(line)) : value)
  // Most values are personal: names, addresses, notes.
  return text && isDemoAccount() ? '○○○' : text || '없음'
}

/** A table of both values of each field. */
export const listConflicts = (conflicts: readonly Conflict[], headers: readonly string[]): string =>
  dialogTable(
    conflicts.map(({ label, theirs, mine }) => [label, shown(theirs, mine), shown(mine, theirs)]),
    headers,
  )

/** Asks whether the values on the screen replace those of a colleague. */
export async function confirmOverwrite(conflicts: readonly Conflict[]): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '다른 곳에서 먼저 수정된 항목이 있습니다',
    html:
      dialogParagraph('이 화면을 여는 동안 아래 항목이 다른 내용으로 저장되었습니다.') +
      listConflicts(conflicts, ['항목', '저장된 내용', '지금 화면의 내용']) +
      dialogSpacedParagraph('지금 화면의 내용으로 저장하시겠습니까?'),
    ok: '이 내용으로 저장',
    cancel: '취소',
    focus: 'cancel',
    width: '560px',
  })
  return answer === 'ok'
}

/**
 * Runs `compare` and asks about its conflicts. The record may change while the question is open, so it compares again after each
 * answer. The same conflicts are asked about once for each `asked`. Null: the user cancelled.
 */
export async function resolveConflicts<Found extends { conflicts: readonly Conflict[] }>(
  compare: () => Promise<Found>,
  asked = { about: '' },
  confirm = confirmOverwrite,
): Promise<Found | null> {
  const found = await compare()
  const about = JSON.stringify(found.conflicts)
  if (!found.conflicts.length || about === asked.about) return found
  if (!(await confirm(found.conflicts))) return null
  asked.about = about
  return resolveConflicts(compare, asked, confirm)
}

/**
 * Saves a record that colleagues edit, too. `compare` reads the stored record and merges, `send` stores the result and passes
 * `request` to `ask`. After an unknown outcome both run once more, but not for a new record: it could be created twice. False:
 * the user cancelled.
 */
export async function saveCompared<Found extends { conflicts: readonly Conflict[]; isNew?: boolean }, Result>(
  compare: () => Promise<Found>,
  send: (found: Found, request: EditRequest) => Promise<Result>,
  confirm = confirmOverwrite,
): Promise<Result | false> {
  const asked = { about: '' }
  for (let isRetry = false; ; isRetry = true) {
    const found = await resolveConflicts(compare, asked, confirm)
    if (!found) return false
    try {
      return await send(found, compared)
    } catch (error) {
      if (isRetry || found.isNew || !isOutcomeUnknown(error) || isCanceled(error)) throw error
    }
  }
}
