import { createWriteStream, existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename, dirname, join, parse } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { log } from '../log'
import { downloads } from '../paths'
import { moveFile, removeFile } from '../platform/move-file'
import { safeFileName } from './safe-name'

const ownDownloads = new Set<string>()

/** Whether the program has saved this file since it started. */
export const isOwnDownload = (path: string) => ownDownloads.has(path)

/** Paths of files that are about to appear. */
const pending = new Set<string>()

function hasSameContent(one: string, other: string) {
  try {
    return statSync(one).size === statSync(other).size && readFileSync(one).equals(readFileSync(other))
  } catch {
    return false // A folder, or a file locked by another program.
  }
}

/** Tries "보고서.xlsx", "보고서 (1).xlsx" and so on, until the name is free or its file has the same content. */
function findFreePath(part: string, wanted: string) {
  const folder = dirname(part)
  const { name: stem, ext } = parse(wanted)
  for (let number = 0; ; number++) {
    const path = join(folder, number ? `${stem} (${number})${ext}` : wanted)
    if (pending.has(path)) continue
    if (!existsSync(path) || hasSameContent(part, path)) return path
  }
}

const PART = /^\.corvanta-(\d+)-\d+\.part$/
let parts = 0

/**
 * Saves a file in the Downloads folder. The file appears when it is complete. It never replaces another one, which staff
 * may have edited.
 */
export async function writeDownload(
  fileName: unknown,
  content: Uint8Array | ReadableStream<Uint8Array>,
): Promise<{ filePath: string; fileName: string }> {
  const part = join(downloads(), `.corvanta-${process.pid}-${++parts}.part`)
  try {
    if (content instanceof Uint8Array) await writeFile(part, content)
    else await pipeline(Readable.fromWeb(content as never), createWriteStream(part))
    if (!statSync(part).size) throw new Error('파일에 내용이 없습니다.')
    const filePath = findFreePath(part, safeFileName(fileName))
    pending.add(filePath)
    await (existsSync(filePath) ? removeFile(part) : moveFile(part, filePath)).finally(() =>
      pending.delete(filePath),
    )
    ownDownloads.add(filePath)
    return { filePath, fileName: basename(filePath) }
  } catch (error) {
    await removeFile(part).catch(() => {})
    throw error
  }
}

/** Removes partial files of programs that were killed. */
export function sweepUnfinishedDownloads() {
  const folder = downloads()
  const isLeft = (name: string) => PART.test(name) && PART.exec(name)?.[1] !== String(process.pid)
  try {
    for (const name of readdirSync(folder).filter(isLeft)) rmSync(join(folder, name), { force: true })
  } catch (error) {
    log.warn('', '미완성 다운로드 정리 실패:', error)
  }
}
