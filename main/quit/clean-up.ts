import { log } from '../log'

interface QuitStep {
  /** Shown in the log. */
  name: string
  run(): Promise<unknown> | void
  /** Timeout in milliseconds. */
  within: number
  /** Undoes `run` if the program continues after a failed update. */
  resume?(): Promise<unknown> | void
}

/** A downloaded update that is installed when the program quits. */
interface PendingInstallation {
  isPending(): boolean
  install(): Promise<unknown>
}

const steps = new Set<QuitStep>()
let installation: PendingInstallation | null = null
let running: Promise<void> | null = null

/** Adds a clean-up step. All steps run in parallel. */
export function atQuit(step: QuitStep) {
  steps.add(step)
  return () => void steps.delete(step)
}

/** The pending update is installed after all clean-up steps. */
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

/** Runs all steps once. Further calls return the same promise. Never rejects. */
export function cleanupOnQuit(): Promise<void> {
  running ??= cleanUp().catch((error) => log.error('Cleanup', '정리 중 오류:', error))
  return running
}

/** After a failed update the program continues: restarts what the clean-up ended. The next quit cleans up again. */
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
