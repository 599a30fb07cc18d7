import { createWriteStream, existsSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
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

/** "보고서.xlsx", then "보고서 (1).xlsx" and so on: the first that no file has yet. */
function freeName(folder: string, name: string) {
  const { name: stem, ext } = parse(name)
  let free = name
  for (let number = 1; existsSync(join(folder, free)); number++) free = `${stem} (${number})${ext}`
  return free
}

const PART = /^\.corvanta-(\d+)-\d+\.part$/
let parts = 0

/**
 * Puts a file into the Downloads folder and answers where it went. It appears there when it is complete: a broken
 * transfer or a full disk leaves neither half a file nor a damaged older one.
 */
export async function writeDownload(
  fileName: unknown,
  content: Uint8Array | ReadableStream<Uint8Array>,
  { replace = true } = {},
): Promise<{ filePath: string; fileName: string }> {
  const folder = downloads()
  const wanted = safeFileName(fileName)
  const part = join(folder, `.corvanta-${process.pid}-${++parts}.part`)
  try {
    if (content instanceof Uint8Array) await writeFile(part, content)
    else await pipeline(Readable.fromWeb(content as never), createWriteStream(part))
    const name = replace ? wanted : freeName(folder, wanted)
    const filePath = join(folder, name)
    renameSync(part, filePath)
    written.add(filePath)
    return { filePath, fileName: name }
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
