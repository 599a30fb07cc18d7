import { log } from '../log'

/** What somebody has to put away before the program ends. */
interface QuitStep {
  /** Names the step in the log. */
  name: string
  run(): Promise<unknown> | void
  /** The program does not wait longer than this, in milliseconds. */
  within: number
  /** Starts again what `run` ended, when an installation failed and the program goes on. */
  resume?(): Promise<unknown> | void
}

/** A downloaded update that waits for the program to end. */
interface PendingInstallation {
  isPending(): boolean
  install(): Promise<unknown>
}

const steps = new Set<QuitStep>()
let installation: PendingInstallation | null = null
let running: Promise<void> | null = null

/** Adds a step to the clean-up; all steps run side by side. */
export function atQuit(step: QuitStep) {
  steps.add(step)
  return () => void steps.delete(step)
}

/** The updater says how a deferred update is installed; it comes last. */
export function installAtQuit(waiting: PendingInstallation) {
  installation = waiting
}

export const isInstallationPending = () => installation?.isPending() ?? false

async function runStep({ name, run, within }: QuitStep) {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise((resolve) => (timer = setTimeout(resolve, within, 'late')))
  try {
    if ((await Promise.race([run(), late])) === 'late') log.warn('Cleanup', `${name}: 제한 시간 초과`)
  } catch (error) {
    log.error('Cleanup', `${name}:`, error)
  } finally {
    clearTimeout(timer)
  }
}

async function cleanUp() {
  log.info('App', '프로그램 종료 중')
  await Promise.all([...steps].map(runStep))
  log.info('App', '프로그램 종료 완료')
  if (!installation?.isPending()) return
  log.info('Cleanup', '대기 중인 업데이트 설치...')
  await installation.install()
}

/** Puts everything away once; whoever calls meanwhile or later waits for that same run. Never rejects. */
export function cleanupOnQuit(): Promise<void> {
  running ??= cleanUp().catch((error) => log.error('Cleanup', '정리 중 오류:', error))
  return running
}

/** After a failed installation the program goes on: everything is taken up again, and the next quit cleans up anew. */
export async function resumeAfterCleanup() {
  running = null
  for (const { name, resume } of steps) {
    try {
      await resume?.()
    } catch (error) {
      log.error('Cleanup', `${name}:`, error)
    }
  }
}
