import { rename } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

const HELD = ['EPERM', 'EACCES', 'EBUSY']
const MAX_WAIT = 30_000

/**
 * Renames a file or folder; an existing file is replaced. Windows refuses this while another program has one of the files
 * open, and virus scanners open every new file for a moment.
 */
export async function moveFile(from: string, to: string) {
  for (const start = Date.now(); ; await pause(100)) {
    try {
      return await rename(from, to)
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException
      if (!HELD.includes(code) || Date.now() - start > MAX_WAIT) throw error
    }
  }
}
