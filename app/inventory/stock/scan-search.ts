import { onScopeDispose } from 'vue'
import { barcodeScannerDetector } from '@/core'
import type { List } from '@/shell/ui'

/** While a window with a table is open, a scan is a search in it, wherever the cursor is: it becomes no value and presses no button. */
export function searchByScan(list: List) {
  const detach = barcodeScannerDetector.attach({
    swallowKeys: true,
    inFields: true,
    onScan: (code) => void (list.search = code),
  })
  onScopeDispose(detach)
}
