/** The files of one drop, paste or file choice, sorted. */
interface Delivery {
  taken: File[]
  /** Larger than the limit; a single one empties `taken`. */
  tooLarge: File[]
  /** Of another type. */
  refused: File[]
}

/** `accept` as in a file input: "image/*, application/pdf, .xlsx". */
function isAccepted(file: { name: string; type: string }, accept?: string): boolean {
  if (!accept) return true
  return accept.split(',').some((part) => {
    const wanted = part.trim().toLowerCase()
    if (wanted.startsWith('.')) return file.name.toLowerCase().endsWith(wanted)
    return wanted.endsWith('/*') ? file.type.startsWith(wanted.slice(0, -1)) : file.type === wanted
  })
}

export function sortDelivery(files: readonly File[], accept?: string, maxSize = Infinity): Delivery {
  const fitting = files.filter((file) => isAccepted(file, accept))
  const tooLarge = fitting.filter((file) => file.size > maxSize)
  return {
    taken: tooLarge.length ? [] : fitting,
    tooLarge,
    refused: files.filter((file) => !fitting.includes(file)),
  }
}
