/**
 * A file or link that is let go beside the place that takes it would be opened instead of the program. Text can still be
 * drawn into a field.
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
