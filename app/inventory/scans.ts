import { onScopeDispose } from 'vue'
import { barcodeScannerDetector } from '@/core'
import type { List } from '@/shell/ui'

/** Handles barcode scans while the calling dialog is open. Their keys reach no field and no button. */
export function takeScans(onScan: (code: string) => void) {
  onScopeDispose(barcodeScannerDetector.attach({ swallowKeys: true, inFields: true, onScan }))
}

/** A scan searches the dialog's table. */
export const searchByScan = (list: List) => takeScans((code) => void (list.search = code))

/** Scans do nothing while the calling dialog is open. */
export const ignoreScans = () => takeScans(() => {})
