/*
 * Packs a folder into a ZIP archive, writing the format's records by hand, and returns the SHA-256
 * of the result. Files are walked in sorted order, read whole, compressed and streamed out one
 * after another. A running byte offset links the parts: it gives each file's position to the
 * central directory, which is collected in memory and written after the last file, followed by the
 * end record.
 */
import { createReadStream, createWriteStream, readdirSync, readFileSync, statSync } from 'node:fs'
import { once } from 'node:events'
import { join } from 'node:path'
import { createHash } from 'node:crypto'
import { promisify } from 'node:util'
import { crc32, deflateRaw } from 'node:zlib'

const compress = promisify(deflateRaw)
const UTF8 = 0x0800
const DEFLATED = 8
/** 1 January 2020. A fixed date makes archives reproducible. */
const DATE = (40 << 9) | (1 << 5) | 1

function* filesIn(folder, inside = '') {
  // Sorting keeps the order of entries independent of the file system. Empty folders yield
  // nothing, so the archive omits them.
  for (const name of readdirSync(join(folder, inside)).sort()) {
    const path = inside + name
    if (statSync(join(folder, path)).isDirectory()) yield* filesIn(folder, path + '/')
    else yield path
  }
}

/** The common part of a file's local and central header. */
function commonHeader(data, packed, path) {
  const record = Buffer.alloc(26)
  record.writeUInt16LE(20, 0)
  record.writeUInt16LE(UTF8, 2)
  record.writeUInt16LE(DEFLATED, 4)
  record.writeUInt16LE(DATE, 8)
  record.writeUInt32LE(crc32(data), 10)
  record.writeUInt32LE(packed.length, 14)
  record.writeUInt32LE(data.length, 18)
  // `path` is a Buffer, so this counts UTF-8 bytes, not characters.
  record.writeUInt16LE(path.length, 22)
  return record
}

/** Writes a folder as a ZIP archive with file permissions. Returns its SHA-256. */
export async function zipFolder(folder, archive, level) {
  const out = createWriteStream(archive)
  const central = []
  let offset = 0
  let count = 0
  // Advances `offset` by every part, so all output must pass through here. Waiting for `drain`
  // keeps packed data from piling up in memory.
  const write = async (...parts) => {
    for (const part of parts) {
      offset += part.length
      if (!out.write(part)) await once(out, 'drain')
    }
  }
  for (const name of filesIn(folder)) {
    const file = join(folder, name)
    const data = readFileSync(file)
    const packed = await compress(data, { level })
    const path = Buffer.from(name)
    const record = commonHeader(data, packed, path)
    const place = Buffer.alloc(14)
    // The Unix mode belongs in the upper 16 bits. Mode 0x81A4 becomes 0x81A40000; `>>> 0` undoes
    // the negative sign that the shift would leave.
    place.writeUInt32LE(((statSync(file).mode & 0xffff) << 16) >>> 0, 6)
    // Must be read before the write below moves `offset` past this entry.
    place.writeUInt32LE(offset, 10)
    // Marked as created on Unix, or readers ignore the permissions.
    central.push(Buffer.from([0x50, 0x4b, 1, 2, 20, 3]), record, place, path)
    await write(Buffer.from('PK\x03\x04'), record, path, packed)
    count++
  }
  const start = offset
  await write(...central)
  const end = Buffer.alloc(22)
  end.write('PK\x05\x06', 'latin1')
  end.writeUInt16LE(count, 8)
  end.writeUInt16LE(count, 10)
  end.writeUInt32LE(offset - start, 12)
  end.writeUInt32LE(start, 16)
  await write(end)
  out.end()
  // The archive is read back from disk for the hash, so it must be complete first.
  await once(out, 'close')
  const hash = createHash('sha256')
  for await (const chunk of createReadStream(archive)) hash.update(chunk)
  return hash.digest('hex')
}
