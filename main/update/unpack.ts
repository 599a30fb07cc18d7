/*
 * Writes the files of a ZIP archive one after another, creating their folders as needed.
 */
import { createWriteStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { openPromise } from 'yauzl'

const EXECUTABLE = 0o111

/** Unpacks a ZIP archive. `yauzl` rejects entries with a path outside the folder. */
export async function unpack(archive: string, folder: string) {
  const zip = await openPromise(archive)
  for await (const entry of zip.eachEntry()) {
    if (entry.fileName.endsWith('/')) continue
    const file = join(folder, entry.fileName)
    // The upper 16 bits contain the Unix mode. With 0o755 an execute bit is set and the file
    // becomes executable; 0o644 has none.
    const mode = (entry.externalFileAttributes >>> 16) & EXECUTABLE ? 0o755 : 0o644
    await mkdir(dirname(file), { recursive: true })
    await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(file, { mode }))
  }
}
