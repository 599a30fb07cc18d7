import { reactive } from 'vue'
import { failureReason, isDemoAccount, RefusedPayload } from '@/core'
import { fetchDocument } from '@/core/order/order-documents'
import { pagesOf } from '../messages/basic/output'
import { isPdf } from '../messages/pictures/convert'

interface StoredFile {
  fileName: string
  url: string
}

/** The patient's prescriptions as images. */
export function usePrescription(files: readonly StoredFile[]) {
  let reading: Promise<void> | undefined
  const prescription = reactive({
    /** One image for each page, in the order of the files. */
    pages: [] as string[],
    fault: '',
    load() {
      prescription.fault = ''
      reading = (async () => {
        try {
          prescription.pages = (
            await Promise.all(files.map(async (file) => pagesOf(await fetchDocument(file))))
          ).flat()
        } catch (error) {
          console.error('처방전 미리보기 렌더 실패:', (error as Error).message)
          prescription.fault = failureReason(error, '처방전을 불러오지 못했습니다.')
        }
      })()
      return reading
    },
    /** Waits for the pages, and retries once after a failure. Rejects if they still can't be read. */
    async ensureLoaded() {
      await reading
      if (prescription.fault) await prescription.load()
      if (prescription.fault) throw new RefusedPayload(prescription.fault)
    },
    /** Returns a single PDF unchanged, except for the demo login, which may only see blurred pages. */
    async original(fileName: string): Promise<File | null> {
      if (files.length !== 1 || isDemoAccount()) return null
      const file = await fetchDocument(files[0])
      return isPdf(file) ? new File([file], fileName, { type: file.type }) : null
    },
  })
  if (files.length) void prescription.load()
  return prescription
}
