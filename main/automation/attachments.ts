import { mkdir, writeFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
import type { CrawlFile, SavedCrawlFile } from '@bridge'
import { crawlingTempFolder } from '../files/crawling-temp'
import { safeFileName } from '../files/safe-name'

/** Pages send bytes as a buffer or as a list of numbers. */
function bytesOf(data: unknown): Uint8Array {
  if (data instanceof ArrayBuffer) return new Uint8Array(data)
  if (ArrayBuffer.isView(data)) return new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
  if (Array.isArray(data)) return Uint8Array.from(data)
  throw new Error('파일 데이터가 없습니다.')
}

/** Numbers a name that is already taken. Ignores case, as Windows does. */
function uniqueName(name: string, taken: Set<string>) {
  const { name: stem, ext } = parse(name)
  let free = name
  for (let n = 2; taken.has(free.toLowerCase()); n++) free = `${stem} (${n})${ext}`
  taken.add(free.toLowerCase())
  return free
}

/** Writes the attachments of a claim into a folder of its own, where the run reads them. */
export async function saveCrawlingFiles({
  claimId,
  files,
}: {
  claimId: string | number
  files: CrawlFile[]
}) {
  const folder = crawlingTempFolder(claimId)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const saved: SavedCrawlFile[] = []
  const failed: { name: string; error: string }[] = []
  const taken = new Set<string>()
  for (const { name: originalName, data, size, type = '', documentType = '' } of files) {
    try {
      const bytes = bytesOf(data)
      if (typeof size === 'number' && size > 0 && size !== bytes.length)
        throw new Error(`크기 불일치 (기대 ${size}B / 실제 ${bytes.length}B)`)
      const name = uniqueName(safeFileName(originalName), taken)
      const path = join(folder, name)
      await writeFile(path, bytes)
      saved.push({ name, originalName, path, size: bytes.length, type, documentType })
    } catch (error) {
      failed.push({ name: originalName, error: (error as Error).message })
    }
  }
  return { success: true as const, files: saved, failed, tempDir: folder }
}
