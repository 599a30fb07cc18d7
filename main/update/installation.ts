import { spawn } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { mkdir, open, rename, rmdir, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { hostFile, installationFolder } from '../paths'
import { moveFile, removeFile } from '../platform/move-file'
import { isRunning, processes } from '../platform/system'
import { isNewer } from './version'
import { unpack } from './unpack'

const WINDOWS = process.platform === 'win32'
/** Paths in a version's folder. The launchers in `scripts/package.mjs` use the same. */
export const RUNTIME = WINDOWS ? 'runtime/Corvanta.exe' : 'runtime/node'
export const START_SCRIPT = 'dist/host/start.js'

/** Message of a new version to `trial.ts`. Both can be of different versions, so the text must not change. */
export const HAS_STARTED = 'has-come-up'

/** Suffix of a version's folder while it is being written or removed. */
const UNFINISHED = '.unfinished'
/** Suffix of the file that marks a version as failed, so that it is not installed again. */
const FAILED = '.failed'

/**
 * Each version has its own folder. The file `current` contains the version to start; a new version is written there only
 * after a successful start (see `trial.ts`). Several users can share an installation and run different versions.
 *
 * The file `started` contains the last version that started successfully. If an administrator writes another version into
 * `current`, the launcher lets `trial.ts` of the last one start it. `previous` contains the version that ran before it.
 */
export class Installation {
  constructor(readonly root = installationFolder()) {}

  folder = (version: string) => join(this.root, 'versions', version)

  current = () => readFileSync(join(this.root, 'current'), 'utf8').trim()

  private read(name: 'started' | 'previous') {
    const file = join(this.root, name)
    return existsSync(file) ? readFileSync(file, 'utf8').trim() : ''
  }

  /** A version's folder gets its final name when it is complete. */
  has = (version: string) => existsSync(this.folder(version))

  hasFailed = (version: string) => existsSync(this.folder(version + FAILED))

  /** The name contains the process id, because another user may install the same update. */
  private unfinished = (version: string) => this.folder(`${version}.${process.pid}${UNFINISHED}`)

  /** The installation may be in a folder that only administrators can write to. */
  async checkWritable() {
    const trial = this.unfinished('0.0.0')
    try {
      await mkdir(trial)
      await rmdir(trial)
    } catch (error) {
      const text = `프로그램 폴더에 쓸 수 없어 업데이트할 수 없습니다. 프로그램을 설치한 관리자에게 문의해 주세요. (${this.root})`
      throw new Error(text, { cause: error })
    }
  }

  /** Unpacks a new version. */
  async add(version: string, archive: string) {
    const unfinished = this.unfinished(version)
    await mkdir(unfinished, { recursive: true })
    try {
      await unpack(archive, unfinished)
      const { version: found } = JSON.parse(readFileSync(join(unfinished, 'package.json'), 'utf8'))
      const complete = [RUNTIME, START_SCRIPT].every((file) => existsSync(join(unfinished, file)))
      if (found !== version || !complete) throw new Error('업데이트 파일의 내용이 올바르지 않습니다.')
      // Another user may have installed it in the meantime.
      if (this.has(version)) await removeFile(unfinished)
      else await moveFile(unfinished, this.folder(version))
    } catch (error) {
      await removeFile(unfinished)
      throw error
    }
  }

  /** Makes a successfully started version the current one, unless that is newer. */
  async confirm(version: string) {
    if (isNewer(version, this.current())) await this.write('current', version)
    const last = this.read('started')
    if (version !== this.current() || version === last) return
    if (last) await this.write('previous', last)
    await this.write('started', version)
  }

  /** Replaces the file atomically. */
  private async write(name: 'current' | 'started' | 'previous', version: string) {
    const next = join(this.root, `${name}.${process.pid}`)
    const file = await open(next, 'w')
    try {
      await file.writeFile(version + '\n')
      await file.sync()
    } finally {
      await file.close()
    }
    await moveFile(next, join(this.root, name))
  }

  /** Command that starts a version. */
  command = (version: string) => [RUNTIME, START_SCRIPT].map((file) => join(this.folder(version), file))

  /** Starts a version after this process has ended. If that fails, `trial.ts` starts the current one again. */
  tryAfterExit(version: string) {
    if (!this.has(version)) throw new Error(`버전 ${version}이(가) 설치되어 있지 않습니다.`)
    spawn(process.execPath, [hostFile('update/trial.js'), version, String(process.pid)], {
      cwd: this.root,
      detached: true,
      stdio: 'ignore',
      windowsHide: true,
    }).unref()
  }

  /** Removes a version that did not start. It is not offered again. */
  async markFailed(version: string) {
    await writeFile(this.folder(version + FAILED), '')
    await this.remove(version)
  }

  /**
   * Removes a version that an administrator installed and that did not start, and makes `before` the current one. An update
   * may still install the version, because the manual copy may have been incomplete.
   */
  async revertTo(version: string, before: string) {
    await this.write('current', before)
    await this.remove(version)
  }

  /** Removes a version, unless it is the current one or in use on this computer. */
  async remove(version: string) {
    if (version === this.current() || !this.has(version)) return
    const inside = join('versions', version) + sep
    // Windows refuses to rename the folder of a running program, and hides the programs of other users.
    if (!WINDOWS && (await processes()).some(({ command }) => command.includes(inside))) return
    const away = this.unfinished(version)
    await rename(this.folder(version), away)
    await removeFile(away)
  }

  /**
   * Removes all older versions except the one that ran before, and the remains of interrupted updates. Newer versions stay:
   * they are waiting to be installed.
   */
  async removeOldVersions() {
    const current = this.current()
    const names = readdirSync(join(this.root, 'versions'))
    const before = names.filter((name) => isNewer(current, name)).sort((a, b) => (isNewer(a, b) ? -1 : 1))
    const previous = this.read('previous')
    const kept = before.includes(previous) ? previous : before[0]
    const left = names.filter((name) => {
      const [, version, end] = /^(\d+\.\d+\.\d+)\.(.*)$/.exec(name) ?? []
      if (end?.endsWith(UNFINISHED.slice(1))) return !isRunning(parseInt(end))
      return name.endsWith(FAILED) && !isNewer(version, current)
    })
    const removed = [
      ...before.filter((version) => version !== kept).map((version) => this.remove(version)),
      ...left.map((name) => removeFile(this.folder(name))),
    ]
    // A later start removes what is still in use.
    await Promise.allSettled(removed)
  }
}
