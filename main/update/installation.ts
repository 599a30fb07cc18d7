import { spawn } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { mkdir, open, rename, rm, rmdir, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { hostFile, installationFolder } from '../paths'
import { isRunning, processes } from '../platform/system'
import { isNewer } from './version'
import { unpack } from './unpack'

const WINDOWS = process.platform === 'win32'
/** Where a version keeps its runtime and its start script. The launcher of an installation knows the same two. */
export const RUNTIME = WINDOWS ? 'runtime/Corvanta.exe' : 'runtime/node'
export const START_SCRIPT = 'dist/host/start.js'

/** Message of a new version to `trial.ts` after a successful start. */
export const HAS_STARTED = 'has-come-up'

const REMOVE = { recursive: true, force: true }
/** Ends the name of a folder that nobody may start: it is being written, or removed. */
const UNFINISHED = '.unfinished'
/** A file with this end stands for a version that did not start here, and is not installed again. */
const FAILED = '.failed'

/**
 * An installation holds each version whole in a folder of its own, and the file `current` names the one that starts.
 * A new version names itself there when it has come up (see `trial.ts`), so that one that cannot start harms nobody.
 * Several people may work with one installation, in different versions.
 *
 * The file `started` names the last version that has come up. Where an administrator writes another one into `current`,
 * the launcher lets the last one try it out.
 */
export class Installation {
  constructor(readonly root = installationFolder()) {}

  folder = (version: string) => join(this.root, 'versions', version)

  current = () => readFileSync(join(this.root, 'current'), 'utf8').trim()

  private hasStarted(version: string) {
    const file = join(this.root, 'started')
    return existsSync(file) && readFileSync(file, 'utf8').trim() === version
  }

  /** A version's folder gets its name when everything is in it. */
  has = (version: string) => existsSync(this.folder(version))

  hasFailed = (version: string) => existsSync(this.folder(version + FAILED))

  /** Another one for each process: a colleague may be at the same update. */
  private unfinished = (version: string) => this.folder(`${version}.${process.pid}${UNFINISHED}`)

  /** Somebody else may have installed the program, for instance where only administrators can write. */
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

  /** Unpacks a version beside the others. */
  async add(version: string, archive: string) {
    const unfinished = this.unfinished(version)
    await mkdir(unfinished, { recursive: true })
    try {
      await unpack(archive, unfinished)
      const { version: found } = JSON.parse(readFileSync(join(unfinished, 'package.json'), 'utf8'))
      const complete = [RUNTIME, START_SCRIPT].every((file) => existsSync(join(unfinished, file)))
      if (found !== version || !complete) throw new Error('업데이트 파일의 내용이 올바르지 않습니다.')
      // A colleague may have been faster.
      if (this.has(version)) await rm(unfinished, REMOVE)
      else await rename(unfinished, this.folder(version))
    } catch (error) {
      await rm(unfinished, REMOVE)
      throw error
    }
  }

  /** The version has come up. From now on everybody starts it, unless a newer one has come up meanwhile. */
  async confirm(version: string) {
    if (isNewer(version, this.current())) await this.write('current', version)
    if (version === this.current() && !this.hasStarted(version)) await this.write('started', version)
  }

  /** The change happens whole or not at all. */
  private async write(name: 'current' | 'started', version: string) {
    const next = join(this.root, `${name}.${process.pid}`)
    const file = await open(next, 'w')
    try {
      await file.writeFile(version + '\n')
      await file.sync()
    } finally {
      await file.close()
    }
    for (let tries = 1; ; tries++) {
      try {
        return await rename(next, join(this.root, name))
      } catch (error) {
        // Windows replaces no file that somebody reads in that moment.
        if (tries === 5) throw error
        await pause(200)
      }
    }
  }

  /** What starts a version. */
  command = (version: string) => [RUNTIME, START_SCRIPT].map((file) => join(this.folder(version), file))

  /** Tries a version out as soon as this process has ended, and starts the present one again where that fails. */
  tryAfterExit(version: string) {
    if (!this.has(version)) throw new Error(`버전 ${version}이(가) 설치되어 있지 않습니다.`)
    spawn(process.execPath, [hostFile('update/trial.js'), version, String(process.pid)], {
      cwd: this.root,
      detached: true,
      stdio: 'ignore',
      windowsHide: true,
    }).unref()
  }

  /** The version did not start: it is not offered again. */
  async markFailed(version: string) {
    await writeFile(this.folder(version + FAILED), '')
    await this.remove(version)
  }

  /**
   * The version that an administrator has named did not start. It may only have been unpacked incompletely, so an update
   * may still install it.
   */
  async revertTo(version: string, before: string) {
    await this.write('current', before)
    await this.remove(version)
  }

  /** Removes a version, unless it is the one that starts or somebody on this computer works with it. */
  async remove(version: string) {
    if (version === this.current() || !this.has(version)) return
    const inside = join('versions', version) + sep
    // Windows does not move a folder out of which a program runs, and tells no user of another one's programs.
    if (!WINDOWS && (await processes()).some(({ command }) => command.includes(inside))) return
    const away = this.unfinished(version)
    await rename(this.folder(version), away)
    await rm(away, REMOVE)
  }

  /**
   * Removes what is no longer needed: all versions before the current one but the last of them, and what a cut-off update
   * left. A newer one waits to be installed.
   */
  async removeOldVersions() {
    const current = this.current()
    const names = readdirSync(join(this.root, 'versions'))
    const before = names.filter((name) => isNewer(current, name)).sort((a, b) => (isNewer(a, b) ? -1 : 1))
    const left = names.filter((name) => {
      const [, version, end] = /^(\d+\.\d+\.\d+)\.(.*)$/.exec(name) ?? []
      if (end?.endsWith(UNFINISHED.slice(1))) return !isRunning(parseInt(end))
      return name.endsWith(FAILED) && !isNewer(version, current)
    })
    const removed = [
      ...before.slice(1).map((version) => this.remove(version)),
      ...left.map((name) => rm(this.folder(name), REMOVE)),
    ]
    // What cannot be removed now goes with a later start.
    await Promise.allSettled(removed)
  }
}
