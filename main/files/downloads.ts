import {
  createWriteStream,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join, parse } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { downloads } from '../paths'
import { safeFileName } from './safe-name'

const written = new Set<string>()

/** Whether this run of the program put the file there itself. */
export const isOwnDownload = (path: string) => written.has(path)

const reasons: Record<string, string> = {
  ENOSPC: '디스크 공간이 부족하여 파일을 저장하지 못했습니다. 공간을 확보한 뒤 다시 시도해 주세요.',
  EDQUOT: '디스크 할당량을 초과하여 파일을 저장하지 못했습니다.',
  EROFS: '다운로드 폴더가 읽기 전용이어서 파일을 저장하지 못했습니다.',
  EACCES: '파일을 저장할 권한이 없습니다. 같은 이름의 파일이 열려 있으면 닫고 다시 시도해 주세요.',
  EPERM: '파일을 저장하지 못했습니다. 같은 이름의 파일이 열려 있으면 닫고 다시 시도해 주세요.',
  EBUSY: '같은 이름의 파일이 다른 프로그램에서 열려 있습니다. 닫고 다시 시도해 주세요.',
}

/** Says in the user's words why the disk refused a file; other errors pass unchanged. */
export function diskFailure(error: unknown): unknown {
  const text = reasons[(error as NodeJS.ErrnoException)?.code ?? '']
  return text ? new Error(text, { cause: error }) : error
}

const hasSameContent = (one: string, other: string) =>
  statSync(one).size === statSync(other).size && readFileSync(one).equals(readFileSync(other))

/** "보고서.xlsx", then "보고서 (1).xlsx" and so on: the first that no file has yet, or that has the same content. */
function placeFor(part: string, wanted: string) {
  const folder = dirname(part)
  const { name: stem, ext } = parse(wanted)
  for (let number = 0; ; number++) {
    const place = join(folder, number ? `${stem} (${number})${ext}` : wanted)
    if (!existsSync(place) || hasSameContent(part, place)) return place
  }
}

const PART = /^\.corvanta-(\d+)-\d+\.part$/
let parts = 0

/**
 * Puts a file into the Downloads folder and answers where it went. It appears there when it is complete, and never takes
 * the place of another one: staff may have gone on working on that.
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
    const filePath = placeFor(part, safeFileName(fileName))
    if (existsSync(filePath)) await rm(part)
    else renameSync(part, filePath)
    written.add(filePath)
    return { filePath, fileName: basename(filePath) }
  } catch (error) {
    await rm(part, { force: true })
    throw diskFailure(error)
  }
}

/** Removes what a killed program left unfinished. */
export function sweepUnfinishedDownloads() {
  const folder = downloads()
  for (const name of readdirSync(folder)) {
    const process = PART.exec(name)?.[1]
    if (process && process !== String(globalThis.process.pid)) rmSync(join(folder, name), { force: true })
  }
}
