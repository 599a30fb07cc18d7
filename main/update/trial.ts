import { spawn } from 'node:child_process'
import { log } from '../log'
import { programVersion } from '../paths'
import { isRunning } from '../platform/system'
import { HAS_COME_UP, Installation } from './installation'

/**
 * A process of the version that has worked so far. It waits until the program has ended, starts the new version and
 * watches whether that comes up. If not, the log tells why, and the program starts as it was. The launcher names no
 * program to wait for.
 */
const [version, host] = process.argv.slice(2)
const installation = new Installation()

const LONGEST_END = 30_000
/**
 * With a busy virus scanner a first start takes long. One that takes longer counts as failed, but is left alone: should it
 * come up after all, it takes its mark away.
 */
const LONGEST_START = 180_000
/** Who closes the window this soon has changed his mind; later, he has looked at an empty one. */
const CLOSED_AT_ONCE = 10_000
/** With this code Windows ends programs when its user signs out. */
const SIGNED_OUT = 0x40010004
/** The end of what a program says tells why it ended. */
const LAST_WORDS = 4000

async function until(condition: () => boolean, within: number) {
  const deadline = Date.now() + within
  while (!condition() && Date.now() < deadline) await new Promise((resolve) => setTimeout(resolve, 200))
}

function start(which: string, env = {}) {
  const [runtime, script] = installation.command(which)
  return spawn(runtime, [script], {
    cwd: installation.root,
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    env: { ...process.env, ...env },
  })
}

if (host) await until(() => !isRunning(Number(host)), LONGEST_END)
const begin = Date.now()
const program = start(version)
let hasComeUp = false
let said = ''
let end: string | number | undefined
program.on('message', (message) => (hasComeUp ||= message === HAS_COME_UP))
program.stderr!.on('data', (data) => (said = (said + data).slice(-LAST_WORDS)))
program.on('error', (error) => (end = error.message))
program.on('close', (code, signal) => (end ??= code ?? signal ?? 'killed'))
await until(() => end !== undefined || hasComeUp, LONGEST_START)

const wasClosed = end === SIGNED_OUT || (end === 0 && Date.now() - begin < CLOSED_AT_ONCE)
if (!hasComeUp && !wasClosed) {
  const reason = `${end ?? '응답 없음'}\n${said}`
  log.error('AutoUpdater', `새 버전 (v${version})이 시작되지 않아 이전 버전으로 돌아갑니다:`, reason)
  const removed = host ? installation.giveUp(version) : installation.takeBack(version, programVersion())
  await removed.catch((error) => log.error('AutoUpdater', '새 버전 삭제 실패:', error))
  const current = installation.current()
  // It still names the new version where only administrators can write, or where a colleague's has come up.
  const before = current === version ? programVersion() : current
  if (end !== undefined) start(before, { CORVANTA_FAILED_UPDATE: version })
}
process.exit()
