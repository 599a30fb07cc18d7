import { rename, rm } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

const HELD = ['EPERM', 'EACCES', 'EBUSY']
const MAX_WAIT = 30_000

/** Tries again while another program has a file open: virus scanners open every new file for a moment. */
export async function whileHeld<Result>(work: () => Promise<Result>, codes = HELD): Promise<Result> {
  for (const start = Date.now(); ; await pause(100)) {
    try {
      return await work()
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException
      if (!codes.includes(code) || Date.now() - start > MAX_WAIT) throw error
    }
  }
}

/** Renames a file or folder; an existing file is replaced. Windows refuses this while one of the files is open elsewhere. */
export const moveFile = (from: string, to: string) => whileHeld(() => rename(from, to))

/** Removes a file or folder, if it exists. Tries again for some seconds while one of the files is open elsewhere. */
export const removeFile = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 10 })
