import { phoneNumber } from '@bridge/imports/numbers'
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

/** Parses lines of a spreadsheet: name, tab, number, which may have lost its zero. Skips duplicates. `refused`: lines without a valid entry. */
export function parseFaxEntries(pasted: string): { entries: FaxEntry[]; refused: string[] } {
  const entries = new Map<string, FaxEntry>()
  const refused: string[] = []
  for (const line of pasted.split(/\r?\n/).filter((text) => text.trim())) {
    const [name, number = ''] = line.split('\t')
    const hasLostZero = /^\s*[1-9]\d*\s*$/.test(number)
    const entry = toFaxEntry(name, hasLostZero ? phoneNumber(number.trim()) : number)
    if (entry) entries.set(`${entry.name}\t${entry.fax_number}`, entry)
    else refused.push(line)
  }
  return { entries: [...entries.values()], refused }
}
