import { stableStringify } from './content'
import { $dialog } from './dialog'
import { dialogParagraph, dialogSpacedParagraph, dialogTable } from './dialog-html'
import { isDemoAccount } from './global-state'

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || stableStringify(one) === stableStringify(other)

/**
 * What is shown after somebody else has stored the same record: `mine` where it was changed here since `base` was read,
 * else `theirs`. Both changed differently: it stays as typed here and is named in `conflicts`. The answer's `base` is what the
 * next merge compares with: in it a conflict stays open until something has been stored.
 */
export function mergeEdits<Fields extends object>(base: Fields, mine: Fields, theirs: Fields) {
  const merged = { ...theirs }
  const next = { ...theirs }
  const conflicts: (keyof Fields)[] = []
  for (const name of Object.keys(mine) as (keyof Fields)[]) {
    if (isSame(mine[name], base[name])) continue
    merged[name] = mine[name]
    if (isSame(theirs[name], base[name]) || isSame(theirs[name], mine[name])) continue
    conflicts.push(name)
    next[name] = base[name]
  }
  return { merged, conflicts, base: next }
}

/** The same thing as somebody else has stored it and as it stands here. */
export interface Conflict {
  label: string
  theirs: unknown
  mine: unknown
}

function written(value: unknown): string {
  if (typeof value === 'boolean') return value ? '예' : '아니오'
  const text = String(value ?? '').trim()
  // Most of them are somebody's: names, addresses, notes.
  return text && isDemoAccount() ? '○○○' : text || '없음'
}

/** Somebody else has changed the same things meanwhile: whose stay? A no changes nothing, here or there. */
export async function confirmOverwrite(conflicts: readonly Conflict[]): Promise<boolean> {
  const answer = await $dialog.confirm({
    kind: 'warning',
    title: '다른 곳에서 먼저 수정된 항목이 있습니다',
    html:
      dialogParagraph('이 화면을 여는 동안 아래 항목이 다른 내용으로 저장되었습니다.') +
      dialogTable(
        conflicts.map(({ label, theirs, mine }) => [label, written(theirs), written(mine)]),
        ['항목', '저장된 내용', '지금 화면의 내용'],
      ) +
      dialogSpacedParagraph('지금 화면의 내용으로 저장하시겠습니까?'),
    ok: '이 내용으로 저장',
    cancel: '취소',
    focus: 'cancel',
    width: '560px',
  })
  return answer === 'ok'
}

/**
 * Compares what is to be stored with what is there, and asks about conflicts. An answer takes its time, so that one compares
 * again before anything is sent; the same is asked once for each `asked`. Null: the user would rather not store it.
 */
export async function resolveConflicts<Found extends { conflicts: readonly Conflict[] }>(
  compare: () => Promise<Found>,
  asked = { about: '' },
): Promise<Found | null> {
  const found = await compare()
  const about = JSON.stringify(found.conflicts)
  if (!found.conflicts.length || about === asked.about) return found
  if (!(await confirmOverwrite(found.conflicts))) return null
  asked.about = about
  return resolveConflicts(compare, asked)
}
