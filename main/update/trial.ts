import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { log } from '../log'
import { programVersion } from '../paths'
import { whileHeld } from '../platform/move-file'
import { isRunning } from '../platform/system'
import { HAS_STARTED, Installation } from './installation'

/**
 * Runs as a process of the old version. Waits until the program has ended (`host` is its process id, missing if the
 * launcher starts the trial), then starts the new version. If that fails, logs the reason and starts the old version.
 */
const [version, host] = process.argv.slice(2)
const installation = new Installation()

const EXIT_TIMEOUT = 30_000
/**
 * A virus scanner can delay the first start. After this time the version counts as failed, but its process is not ended:
 * if it starts later, it becomes the current version.
 */
const START_TIMEOUT = 180_000
/** Errors of a start while a virus scanner checks the new program. */
const BLOCKED = ['EPERM', 'EACCES', 'EBUSY', 'UNKNOWN']
/** If the user closes the window within this time, the start has not failed. Later, the window was probably empty. */
const EARLY_CLOSE = 10_000
/** Exit code of programs that Windows ends when the user signs out. */
const SIGNED_OUT = 0x40010004
/** The last characters of the error output contain the reason. */
const MAX_OUTPUT = 4000

async function waitUntil(condition: () => boolean, within: number) {
  const deadline = Date.now() + within
  while (!condition() && Date.now() < deadline) await pause(200)
}

const start = (which: string, env = {}) =>
  whileHeld(async () => {
    const [runtime, script] = installation.command(which)
    const program = spawn(runtime, [script], {
      cwd: installation.root,
      detached: true,
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
      env: { ...process.env, ...env },
    })
    await once(program, 'spawn')
    return program
  }, BLOCKED)

if (host) await waitUntil(() => !isRunning(Number(host)), EXIT_TIMEOUT)
let hasStarted = false
let output = ''
let end: string | number | undefined
let startedAt = Date.now()
try {
  const program = await start(version)
  startedAt = Date.now()
  program.on('message', (message) => (hasStarted ||= message === HAS_STARTED))
  program.stderr!.on('data', (data) => (output = (output + data).slice(-MAX_OUTPUT)))
  program.on('error', (error) => (end = error.message))
  program.on('close', (code, signal) => (end ??= code ?? signal ?? 'killed'))
} catch (error) {
  end = (error as Error).message
}
await waitUntil(() => end !== undefined || hasStarted, START_TIMEOUT)

const wasClosed = end === SIGNED_OUT || (end === 0 && Date.now() - startedAt < EARLY_CLOSE)
if (!hasStarted && !wasClosed) {
  const reason = `${end ?? '응답 없음'}\n${output}`
  log.error('AutoUpdater', `새 버전 (v${version})이 시작되지 않아 이전 버전으로 돌아갑니다:`, reason)
  const removed = host ? installation.markFailed(version) : installation.revertTo(version, programVersion())
  await removed.catch((error) => log.error('AutoUpdater', '새 버전 삭제 실패:', error))
  const current = installation.current()
  // `current` still contains the new version if this user can't write, or if it has started for another user.
  const before = current === version ? programVersion() : current
  if (end !== undefined) await start(before, { CORVANTA_FAILED_UPDATE: version })
}
process.exit()
