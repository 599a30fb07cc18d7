interface FaxEntry {
  name: string
  fax_number: string
}

/** As the address book keeps them: names without blanks, numbers of digits and hyphens. */
export const normalizeEntry = (name: string, number: string): FaxEntry => ({
  name: name.replace(/\s/g, ''),
  fax_number: number.replace(/[^\d-]/g, ''),
})
export const isComplete = ({ name, fax_number }: FaxEntry): boolean => Boolean(name && /\d/.test(fax_number))

/** Names and numbers out of a spreadsheet: a line each, a tab between. What has no number is left out, as are repeats. */
export function parseFaxEntries(pasted: string): FaxEntry[] {
  const entries = pasted.split('\n').map((line) => {
    const [name = '', number = ''] = line.split('\t')
    return normalizeEntry(name, number)
  })
  const different = new Map(
    entries.filter(isComplete).map((entry) => [`${entry.name}\t${entry.fax_number}`, entry]),
  )
  return [...different.values()]
}
