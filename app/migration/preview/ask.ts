import { $dialog } from '@/core'
import type { RowGroup, Tile } from './groups'

export interface Question {
  title: string
  /** What the main button says. */
  ok: string
  width: string
  tiles?: readonly Tile[]
  lines?: readonly { text: string; tone?: 'amber' | 'red' }[]
  groups: readonly RowGroup[]
  notes?: readonly string[]
}

/** Shows what will become of the rows; nothing is stored before the user has said yes. */
export async function mayStore({ title, ok, width, ...preview }: Question): Promise<boolean> {
  const { default: RowPreview } = await import('./RowPreview.vue')
  return (await $dialog.form(RowPreview, preview, { title, ok, width, focus: 'cancel' })) === true
}
