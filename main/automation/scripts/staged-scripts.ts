import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { log } from '../../log'
import { moveFile, removeFile } from '../../platform/move-file'
import { classifyCrawlerError } from './crawler-error'
import type { ScriptFile } from './script-archive'
import { readScriptVersion } from './script-folders'

/*
 * New scripts are installed completely or not at all, even after a power failure:
 *
 * 1. All files are written to `.update/files`.
 * 2. `.update/ready.json` marks them as complete.
 * 3. Each file is moved into place, with a backup of the old one in `.update/old`.
 *
 * A file that is still in `.update/files` has not been installed. An interrupted installation can therefore be continued
 * or undone at any point.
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
const removeStaged = (folder: string) => removeFile(stagingOf(folder))
const readyFile = (folder: string) => join(stagingOf(folder), 'ready.json')

async function install(from: string, to: string) {
  mkdirSync(dirname(to), { recursive: true })
  await moveFile(from, to)
}

async function writeAtomically(file: string, content: string) {
  writeFileSync(file + '.new', content)
  await moveFile(file + '.new', file)
}

/** Complete scripts that are installed when the program starts next. */
export function stagedScripts(folder: string): Staged | null {
  try {
    return JSON.parse(readFileSync(readyFile(folder), 'utf8'))
  } catch {
    return null
  }
}

/** The version in use after the next start, or an empty text. */
export const installedScriptVersion = (folder: string) =>
  stagedScripts(folder)?.version ?? readScriptVersion(folder)

/** Writes new scripts next to the installed ones, which stay in use. */
export async function stageScripts(folder: string, version: string, files: ScriptFile[]) {
  const staging = stagingOf(folder)
  await removeStaged(folder)
  try {
    for (const { name, data } of files) {
      const file = join(staging, 'files', name)
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, data)
    }
    await writeAtomically(
      readyFile(folder),
      JSON.stringify({ version, files: files.map(({ name }) => name) }),
    )
  } catch (error) {
    await removeStaged(folder)
    throw error
  }
}

let installed: Promise<void> = Promise.resolve()

/** Scripts must not be loaded before: old and new ones would run together. */
export const scriptsInstalled = () => installed

/**
 * Installs staged scripts, and completes an interrupted installation. If a script can't be written, it restores the old
 * set and throws. For other files it only logs a warning.
 */
export function installStagedScripts(folder: string) {
  const done = installed.then(() => replaceScripts(folder))
  installed = done.catch(() => {})
  return done
}

async function replaceScripts(folder: string) {
  const staging = stagingOf(folder)
  if (!existsSync(staging)) return
  const staged = stagedScripts(folder)
  if (!staged) return removeStaged(folder)

  const stagedFile = (name: string) => join(staging, 'files', name)
  const backupOf = (name: string) => join(staging, 'old', name)
  const skipped: string[] = []
  for (const name of staged.files) {
    if (!existsSync(stagedFile(name))) continue
    const target = join(folder, name)
    try {
      if (existsSync(target)) {
        mkdirSync(dirname(backupOf(name)), { recursive: true })
        copyFileSync(target, backupOf(name))
      }
      await install(stagedFile(name), target)
    } catch (error) {
      if (!name.endsWith('.js')) {
        skipped.push(name)
        continue
      }
      const { kind } = classifyCrawlerError(error)
      log.error('Crawler', `스크립트 1개 쓰기 실패: ${name}(${kind})`)
      await rollBack()
      throw new ScriptsNotWritten(kind === 'permission', error)
    }
  }
  if (skipped.length)
    log.warn('Crawler', `부수 파일 ${skipped.length}개 갱신 실패(무시): ${skipped.slice(0, 3).join(', ')}`)
  await writeAtomically(join(folder, 'version.txt'), staged.version)
  await removeStaged(folder)

  async function rollBack() {
    for (const name of staged!.files) {
      if (existsSync(stagedFile(name))) continue
      await install(join(folder, name), stagedFile(name))
      if (existsSync(backupOf(name))) await install(backupOf(name), join(folder, name))
    }
    await removeStaged(folder)
  }
}
