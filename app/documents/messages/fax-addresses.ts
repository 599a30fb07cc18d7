interface FaxEntry {
  name: string
  fax_number: string
}

/** The address book stores names without spaces, and numbers with digits and hyphens only. */
export const normalizeEntry = (name: string, number: string): FaxEntry => ({
  name: name.replace(/\s/g, ''),
  fax_number: number.replace(/[^\d-]/g, ''),
})
export const isComplete = ({ name, fax_number }: FaxEntry): boolean => Boolean(name && /\d/.test(fax_number))

/** Parses lines of a spreadsheet: name, tab, number. Skips duplicates and lines without a number. */
export function parseFaxEntries(pasted: string): FaxEntry[] {
  const entries = pasted.split('\n').map((line) => {
    const [name = '', number = ''] = line.split('\t')
    return normalizeEntry(name, number)
  })
  const unique = new Map(
    entries.filter(isComplete).map((entry) => [`${entry.name}\t${entry.fax_number}`, entry]),
  )
  return [...unique.values()]
}
