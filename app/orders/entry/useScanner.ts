import { onActivated, onBeforeUnmount, onDeactivated, ref } from 'vue'
import { barcodeScannerDetector } from '@/core'

/**
 * The form's scan switch. Fields need nothing: what is typed stays, and a scan is one wherever it lands. Whoever covers the form
 * calls `disableBarcodeScanner`, and `enableBarcodeScanner` afterwards, which listens again only while the switch is on.
 */
export function useScanner(onScan: (code: string) => void) {
  const scannerActive = ref(false)
  let detach: (() => void) | undefined

  function disableBarcodeScanner() {
    detach?.()
    detach = undefined
  }

  /** Attaches anew, so that the form comes before whatever has asked for quiet since. */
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
  // Another page is shown, and the form waits behind it.
  onDeactivated(disableBarcodeScanner)
  onActivated(enableBarcodeScanner)

  return { scannerActive, toggleBarcodeScanner, enableBarcodeScanner, disableBarcodeScanner }
}
export type Scanner = ReturnType<typeof useScanner>
