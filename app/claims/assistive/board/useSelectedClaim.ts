import type { Battery } from '@bridge/server'
import { onActivated, watch } from 'vue'
import { ask, companyKey } from '@/core'
import { readOrderDocuments } from '@/core/order/order-documents'
import { reading } from '../../board/reading'
import { isPowered, type AssistiveRow } from './rows'

/** Documents and battery of the selected order, and the documents of the company. */
export function useSelectedClaim(row: () => AssistiveRow | undefined) {
  const files = reading<string[]>('첨부파일', [], async (options) => {
    const id = row()?.id
    // A scan is identified by the type that staff have set, not by its file name.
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
  // A change of the order replaces its claim.
  watch(
    () => [row()?.id, row()?.claim],
    () => {
      if (!row()) return
      void files.load()
      void battery.load()
    },
    { immediate: true },
  )
  // The company's documents are uploaded on another page.
  const readPapers = () => void (companyKey() && company.load())
  readPapers()
  onActivated(readPapers)
  return { files, battery, company }
}
