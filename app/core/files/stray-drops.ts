/**
 * Blocks drops outside a drop zone: the browser would open the file or link in place of the program. Text can still be
 * dropped into a field.
 */
export function preventStrayDrops(): void {
  addEventListener('dragover', (event) => {
    const { defaultPrevented, dataTransfer, target } = event
    if (defaultPrevented || !dataTransfer) return
    const isField = target instanceof Element && target.closest('input, textarea, [contenteditable]')
    if (isField && !dataTransfer.types.includes('Files')) return
    event.preventDefault()
    dataTransfer.dropEffect = 'none'
  })
}
