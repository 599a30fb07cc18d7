import { isSingleNumber } from './relay'

interface FaxEntry {
  name: string
  fax_number: string
}

/**
 * The address book stores names without spaces, and numbers with digits and hyphens only. Null without a name or a single
 * number.
 */
export function toFaxEntry(name: string, number: string): FaxEntry | null {
  const entry = { name: name.replace(/\s/g, ''), fax_number: number.replace(/[^\d-]/g, '') }
  return entry.name && isSingleNumber(number) ? entry : null
}

/** Parses lines of a spreadsheet: name, tab, number. Skips duplicates. `refused`: lines without a valid entry. */
export function parseFaxEntries(pasted: string): { entries: FaxEntry[]; refused: string[] } {
  const entries = new Map<string, FaxEntry>()
  const refused: string[] = []
  for (const line of pasted.split(/\r?\n/).filter((text) => text.trim())) {
    const [name, number = ''] = line.split('\t')
    const entry = toFaxEntry(name, number)
    if (entry) entries.set(`${entry.name}\t${entry.fax_number}`, entry)
    else refused.push(line)
  }
  return { entries: [...entries.values()], refused }
}
