import { onScopeDispose } from 'vue'
import { barcodeScannerDetector } from '@/core'
import type { List } from '@/shell/ui'

/** While the window that says so is open, a scan becomes no value and presses no button, wherever the cursor is. */
export function takeScans(onScan: (code: string) => void) {
  onScopeDispose(barcodeScannerDetector.attach({ swallowKeys: true, inFields: true, onScan }))
}

/** It is a search in the window's table. */
export const searchByScan = (list: List) => takeScans((code) => void (list.search = code))

/** The window has no use for it. */
export const ignoreScans = () => takeScans(() => {})
