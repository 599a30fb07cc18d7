import { spawn } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { mkdir, open, rename, rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { appFolder } from '../paths'
import { isNewer } from './version'
import { unpack } from './unpack'

const WINDOWS = process.platform === 'win32'
/** Where a version keeps its runtime and its start script. The launcher of an installation knows the same two. */
export const RUNTIME = WINDOWS ? 'runtime/Corvanta.exe' : 'runtime/node'
export const START_SCRIPT = 'dist/host/start.js'

const UNFINISHED = '.unfinished'

/** Waits until the process with the first argument has ended, then starts the others. */
const START_AFTER = `
const [host, ...command] = process.argv.slice(1)
const started = Date.now()
const timer = setInterval(() => {
  try { process.kill(Number(host), 0); if (Date.now() - started < 30000) return } catch {}
  clearInterval(timer)
  require('node:child_process').spawn(command[0], command.slice(1), { detached: true, stdio: 'ignore' }).unref()
}, 100)`

/**
 * An installation holds each version whole in a folder of its own, and the file `current` names the one that starts.
 * An update that is cut off leaves at most a folder that nothing points to.
 */
export class Installation {
  constructor(readonly root = resolve(appFolder(), '../..')) {}

  folder = (version: string) => join(this.root, 'versions', version)

  current = () => readFileSync(join(this.root, 'current'), 'utf8').trim()

  /** A version's folder gets its name when everything is in it. */
  has = (version: string) => existsSync(this.folder(version))

  /** Unpacks a version beside the others. */
  async add(version: string, archive: string) {
    const unfinished = this.folder(version + UNFINISHED)
    await rm(unfinished, { recursive: true, force: true })
    await mkdir(unfinished, { recursive: true })
    try {
      await unpack(archive, unfinished)
      const { version: found } = JSON.parse(readFileSync(join(unfinished, 'package.json'), 'utf8'))
      const complete = [RUNTIME, START_SCRIPT].every((file) => existsSync(join(unfinished, file)))
      if (found !== version || !complete) throw new Error('업데이트 파일의 내용이 올바르지 않습니다.')
      await rm(this.folder(version), { recursive: true, force: true })
      await rename(unfinished, this.folder(version))
    } catch (error) {
      await rm(unfinished, { recursive: true, force: true })
      throw error
    }
  }

  /** From the next start on this version runs. The change happens whole or not at all. */
  async switchTo(version: string) {
    if (!this.has(version)) throw new Error(`버전 ${version}이(가) 설치되어 있지 않습니다.`)
    const next = join(this.root, 'current.next')
    const file = await open(next, 'w')
    try {
      await file.writeFile(version + '\n')
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(next, join(this.root, 'current'))
  }

  /** Starts the current version as soon as this process has ended. */
  startAfterwards() {
    const program = this.folder(this.current())
    const command = [join(program, RUNTIME), join(program, START_SCRIPT)]
    spawn(process.execPath, ['-e', START_AFTER, String(process.pid), ...command], {
      cwd: this.root,
      detached: true,
      stdio: 'ignore',
      windowsHide: true,
    }).unref()
  }

  async remove(version: string) {
    if (version !== this.current()) await rm(this.folder(version), { recursive: true, force: true })
  }

  /** Removes the versions before the current one, and what a cut-off update left. A newer one waits to be installed. */
  async removeOldVersions() {
    const current = this.current()
    const old = readdirSync(join(this.root, 'versions')).filter(
      (name) => name.endsWith(UNFINISHED) || isNewer(current, name),
    )
    // On Windows a file that is still in use goes with a later start.
    await Promise.all(
      old.map((name) => rm(this.folder(name), { recursive: true, force: true }).catch(() => {})),
    )
  }
}
