import { onMounted, onScopeDispose } from 'vue'
import { barcodeScannerDetector } from '@/core'
import { openFrames, type Layer } from '@/core/dialogs/layers'
import type { List } from '@/shell/ui'

/**
 * Handles barcode scans while the calling dialog is open and nothing covers it. Their keys reach no field and no button.
 */
export function takeScans(onScan: (code: string) => void, minLength = 6) {
  let dialog: Layer | undefined
  onMounted(() => (dialog = openFrames().at(-1)))
  const isActive = () => openFrames().at(-1) === dialog
  onScopeDispose(
    barcodeScannerDetector.attach({ minLength, swallowKeys: true, inFields: true, isActive, onScan }),
  )
}

/** A scan searches the dialog's table. */
export const searchByScan = (list: List) => takeScans((code) => void (list.search = code))

/** Scans do nothing while the calling dialog is open. */
export const ignoreScans = () => takeScans(() => {})
