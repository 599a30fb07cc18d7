import { spawn } from 'node:child_process'
import { log } from '../log'
import { programVersion } from '../paths'
import { isRunning } from '../platform/system'
import { HAS_STARTED, Installation } from './installation'

/**
 * A process of the version that has worked so far. It waits until the program has ended, starts the new version and
 * watches whether that comes up. If not, the log tells why, and the program starts as it was. The launcher names no
 * program to wait for.
 */
const [version, host] = process.argv.slice(2)
const installation = new Installation()

const EXIT_TIMEOUT = 30_000
/**
 * With a busy virus scanner a first start takes long. One that takes longer counts as failed, but is left alone: should it
 * come up after all, it takes its mark away.
 */
const START_TIMEOUT = 180_000
/** Who closes the window this soon has changed his mind; later, he has looked at an empty one. */
const EARLY_CLOSE = 10_000
/** With this code Windows ends programs when its user signs out. */
const SIGNED_OUT = 0x40010004
/** The end of what a program says tells why it ended. */
const MAX_OUTPUT = 4000

async function waitUntil(condition: () => boolean, within: number) {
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

if (host) await waitUntil(() => !isRunning(Number(host)), EXIT_TIMEOUT)
const startedAt = Date.now()
const program = start(version)
let hasStarted = false
let output = ''
let end: string | number | undefined
program.on('message', (message) => (hasStarted ||= message === HAS_STARTED))
program.stderr!.on('data', (data) => (output = (output + data).slice(-MAX_OUTPUT)))
program.on('error', (error) => (end = error.message))
program.on('close', (code, signal) => (end ??= code ?? signal ?? 'killed'))
await waitUntil(() => end !== undefined || hasStarted, START_TIMEOUT)

const wasClosed = end === SIGNED_OUT || (end === 0 && Date.now() - startedAt < EARLY_CLOSE)
if (!hasStarted && !wasClosed) {
  const reason = `${end ?? '응답 없음'}\n${output}`
  log.error('AutoUpdater', `새 버전 (v${version})이 시작되지 않아 이전 버전으로 돌아갑니다:`, reason)
  const removed = host ? installation.markFailed(version) : installation.revertTo(version, programVersion())
  await removed.catch((error) => log.error('AutoUpdater', '새 버전 삭제 실패:', error))
  const current = installation.current()
  // It still names the new version where only administrators can write, or where a colleague's has come up.
  const before = current === version ? programVersion() : current
  if (end !== undefined) start(before, { CORVANTA_FAILED_UPDATE: version })
}
process.exit()
