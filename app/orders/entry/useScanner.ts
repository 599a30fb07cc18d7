import { onActivated, onBeforeUnmount, onDeactivated, ref } from 'vue'
import { barcodeScannerDetector } from '@/core'

/**
 * The form's scanner switch. Scans also work while a field has the focus, and leave its text unchanged. Code that covers
 * the form calls `disableBarcodeScanner`, and afterwards `enableBarcodeScanner`, which respects the switch.
 */
export function useScanner(onScan: (code: string) => void) {
  const scannerActive = ref(false)
  let detach: (() => void) | undefined

  function disableBarcodeScanner() {
    detach?.()
    detach = undefined
  }

  /** Attaches again, because only the last listener receives scans. */
  function enableBarcodeScanner() {
    disableBarcodeScanner()
    if (!scannerActive.value) return
    detach = barcodeScannerDetector.attach({
      minLength: 6,
      maxMsPerCharacter: 300,
      quietMs: 300,
      endKeys: ['Enter'],
      swallowKeys: true,
      inFields: true,
      onScan,
      onReject: (fault) => console.info('바코드로 읽지 않은 입력:', fault),
    })
  }

  function toggleBarcodeScanner() {
    scannerActive.value = !scannerActive.value
    enableBarcodeScanner()
  }

  onBeforeUnmount(disableBarcodeScanner)
  // The form stays mounted while another page is shown.
  onDeactivated(disableBarcodeScanner)
  onActivated(enableBarcodeScanner)

  return { scannerActive, toggleBarcodeScanner, enableBarcodeScanner, disableBarcodeScanner }
}
export type Scanner = ReturnType<typeof useScanner>
