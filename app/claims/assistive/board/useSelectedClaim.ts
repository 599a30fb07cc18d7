import type { Battery } from '@bridge/server'
import { onActivated, watch } from 'vue'
import { ask, companyKey } from '@/core'
import { readOrderDocuments } from '@/core/order/order-documents'
import { reading } from '../../board/reading'
import { isPowered, type AssistiveRow } from './rows'

/** The papers and the battery that belong to the chosen order, and the papers of the company. */
export function useSelectedClaim(row: () => AssistiveRow | undefined) {
  const files = reading<string[]>('첨부파일', [], async (options) => {
    const id = row()?.id
    // A scan is known by the type that staff have given it.
    return id
      ? (await readOrderDocuments(id, options)).map((file) => `${file.fileName} ${file.documentType}`)
      : []
  })
  const battery = reading<Battery | null>('배터리 정보', null, async (options) => {
    const chosen = row()
    if (!chosen || !isPowered(chosen)) return null
    return (await ask('GET /battery/:orderId', { orderId: chosen.id }, options)).data ?? null
  })
  const company = reading<string[]>('사업소 서류', [], async (options) => {
    const { data } = await ask('GET /getAssistiveDocuments/:companykey', {}, options)
    return data.map(({ original_name, fileName }) => original_name || fileName || '')
  })
  // Whatever changes the order brings its claim anew.
  watch(
    () => [row()?.id, row()?.claim],
    () => {
      if (!row()) return
      void files.load()
      void battery.load()
    },
    { immediate: true },
  )
  // They are uploaded on another page.
  const readPapers = () => void (companyKey() && company.load())
  readPapers()
  onActivated(readPapers)
  return { files, battery, company }
}
