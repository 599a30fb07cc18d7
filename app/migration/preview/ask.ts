import { $dialog } from '@/core'
import type { Preview } from './groups'
import RowPreview from './RowPreview.vue'

export interface Question extends Preview {
  title: string
  /** What the main button says. */
  ok: string
  width: string
}

/** Shows what will become of the rows; nothing is stored before the user has said yes. */
export const mayStore = async ({ title, ok, width, ...preview }: Question): Promise<boolean> =>
  (await $dialog.form(RowPreview, preview, { title, ok, width, focus: 'cancel' })) === true
