/**
 * Release notes are announcements in plain text: one note per line, with its category in brackets ("[개선] 속도"). The
 * announcement form writes them, the login page reads them.
 */
export const RELEASE_NOTE_CATEGORIES = ['신규', '개선', '수정'] as const
export type ReleaseNoteCategory = (typeof RELEASE_NOTE_CATEGORIES)[number]

export interface ReleaseNote {
  category?: ReleaseNoteCategory
  text: string
}

const categorised = new RegExp(`^\\[(${RELEASE_NOTE_CATEGORIES.join('|')})\\]\\s*(.*)$`)

export function parseReleaseNotes(text: string | null | undefined): ReleaseNote[] {
  return (text ?? '')
    .split('\n')
    .map((line): ReleaseNote => {
      const [, category, note] = categorised.exec(line.trim()) ?? []
      return category
        ? { category: category as ReleaseNoteCategory, text: note }
        : { text: line.trim().replace(/^[•·*-]\s*/, '') }
    })
    .filter((note) => note.text)
}

export function serializeReleaseNotes(notes: readonly Partial<ReleaseNote>[] | null | undefined): string {
  return (notes ?? [])
    .map(({ category, text }) => ({ category, text: (text ?? '').trim() }))
    .filter(({ text }) => text)
    .map(({ category, text }) => (category ? `[${category}] ${text}` : text))
    .join('\n')
}

/** The first announcement whose title names the version: "v1.2.3 업데이트" for 1.2.3, but not "1.2.30" or "1.2.3.1". */
export function findUpdateAnnouncement<A extends { title?: string | null }>(
  announcements: readonly A[] | null | undefined,
  version: string | null | undefined,
): A | undefined {
  if (!version || !Array.isArray(announcements)) return undefined
  const literal = version.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const named = new RegExp(`(?:^|[^\\d.])v?${literal}(?!\\d|\\.\\d)`, 'i')
  return announcements.find(({ title }) => named.test(title ?? ''))
}
