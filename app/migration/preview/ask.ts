import { $dialog } from '@/core'
import type { Preview } from './groups'
import RowPreview from './RowPreview.vue'

export interface Question extends Preview {
  title: string
  /** Text of the main button. */
  ok: string
  width: string
}

/** Shows the preview. True if the user confirms the import. */
export const confirmImport = async ({ title, ok, width, ...preview }: Question): Promise<boolean> =>
  (await $dialog.form(RowPreview, preview, { title, ok, width, focus: 'cancel' })) === true
