import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { log } from '../../log'
import { classifyCrawlerError } from './crawler-error'
import type { ScriptFile } from './script-archive'
import { readScriptVersion } from './script-folders'

/*
 * New scripts take effect together or not at all, also when the power fails in the middle.
 *
 * They are first written whole into `.update/files`, and `.update/ready.json` then says that they are complete.
 * From there each file is moved into place, its predecessor kept in `.update/old`. A file that still lies in
 * `.update/files` has not been moved, so an interrupted installation can go on, or be taken back, at any point.
 */
interface Staged {
  version: string
  files: string[]
}

class ScriptsNotWritten extends Error {
  readonly code?: string
  constructor(noPermission: boolean, cause: unknown) {
    super('크롤러 스크립트를 갱신하지 못했습니다.', { cause })
    if (noPermission) this.code = 'EPERM'
  }
}

const stagingOf = (folder: string) => join(folder, '.update')
const readyFile = (folder: string) => join(stagingOf(folder), 'ready.json')

function place(from: string, to: string) {
  mkdirSync(dirname(to), { recursive: true })
  renameSync(from, to)
}

function writeWhole(file: string, content: string) {
  writeFileSync(file + '.new', content)
  renameSync(file + '.new', file)
}

/** Scripts that are complete and wait for the next start of the program. */
export function stagedScripts(folder: string): Staged | null {
  try {
    return JSON.parse(readFileSync(readyFile(folder), 'utf8'))
  } catch {
    return null
  }
}

/** The version that holds from the next start on, or the empty text. */
export const installedScriptVersion = (folder: string) =>
  stagedScripts(folder)?.version ?? readScriptVersion(folder)

/** Writes new scripts beside the installed ones, which go on working. */
export function stageScripts(folder: string, version: string, files: ScriptFile[]) {
  const staging = stagingOf(folder)
  rmSync(staging, { recursive: true, force: true })
  try {
    for (const { name, data } of files) {
      const file = join(staging, 'files', name)
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, data)
    }
    writeWhole(readyFile(folder), JSON.stringify({ version, files: files.map(({ name }) => name) }))
  } catch (error) {
    rmSync(staging, { recursive: true, force: true })
    throw error
  }
}

/**
 * Puts waiting scripts into place and finishes what an interruption left. Where a script can't be written, the old
 * set stays whole and the error is thrown; other files are not worth that and only give a warning.
 */
export function installStagedScripts(folder: string) {
  const staging = stagingOf(folder)
  if (!existsSync(staging)) return
  const staged = stagedScripts(folder)
  if (!staged) return rmSync(staging, { recursive: true, force: true })

  const waiting = (name: string) => join(staging, 'files', name)
  const kept = (name: string) => join(staging, 'old', name)
  const skipped: string[] = []
  for (const name of staged.files) {
    if (!existsSync(waiting(name))) continue
    const target = join(folder, name)
    try {
      if (existsSync(target)) {
        mkdirSync(dirname(kept(name)), { recursive: true })
        copyFileSync(target, kept(name))
      }
      place(waiting(name), target)
    } catch (error) {
      if (!name.endsWith('.js')) {
        skipped.push(name)
        continue
      }
      const { kind } = classifyCrawlerError(error)
      log.error('Crawler', `스크립트 1개 쓰기 실패: ${name}(${kind})`)
      takeBack()
      throw new ScriptsNotWritten(kind === 'permission', error)
    }
  }
  if (skipped.length)
    log.warn('Crawler', `부수 파일 ${skipped.length}개 갱신 실패(무시): ${skipped.slice(0, 3).join(', ')}`)
  writeWhole(join(folder, 'version.txt'), staged.version)
  rmSync(staging, { recursive: true, force: true })

  function takeBack() {
    for (const name of staged!.files) {
      if (existsSync(waiting(name))) continue
      place(join(folder, name), waiting(name))
      if (existsSync(kept(name))) place(kept(name), join(folder, name))
    }
    rmSync(staging, { recursive: true, force: true })
  }
}
