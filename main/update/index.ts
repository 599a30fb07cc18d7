/*
 * Joins the update steps to the rest of the program: the feed, the installation on disk, the
 * windows and the way the program quits. `updaterService` gets them as functions and getters, so
 * each value is looked up when it is needed. A release passes through `find`, `prepare` and
 * `install`, or is dropped by `discard`. `registerUpdates` opens this to the page and to the quit
 * sequence, while `startUpdates` first settles the version that is running and then looks for a
 * newer one.
 */
import { askUser } from '../ask-user'
import { firstCall, handle } from '../channels'
import { log } from '../log'
import { isPackaged, programVersion } from '../paths'
import { platform } from '../platform'
import { cleanupOnQuit, installAtQuit, resumeAfterCleanup } from '../quit/clean-up'
import { isQuitting, markQuitting, quit, runningClaimsWarning } from '../quit/quit'
import { hasReleaseFeed } from '../release-feed'
import { mainWindow } from '../window/current'
import { HAS_STARTED, Installation } from './installation'
import { ProgressWindow } from './progress-window'
import { clearUpdateCache, downloadRelease, findUpdate } from './release'
import { UpdaterService } from './updater'

/**
 * An instance holds only the root path and reads the rest from disk, so a new one for each call
 * also sees what other users' processes changed.
 */
const installation = () => new Installation()

export const updaterService = new UpdaterService({
  get version() {
    return programVersion()
  },
  get packaged() {
    return isPackaged()
  },
  canUpdate: () => isPackaged() && hasReleaseFeed(),
  async find() {
    const found = await findUpdate(programVersion(), (version) => !installation().hasFailed(version))
    // A version that is already unpacked needs no more writing here, so only a new one requires a
    // writable folder.
    if (found && !installation().has(found.version)) await installation().checkWritable()
    return found
  },
  async prepare(release, onProgress) {
    // An earlier run downloaded it and ended without installing it.
    if (installation().has(release.version)) return
    const archive = await downloadRelease(release, onProgress)
    // The archive lies in the cache folder, so the cache may be cleared only after unpacking.
    await installation().add(release.version, archive)
    await clearUpdateCache()
  },
  // `async` turns the exception that `tryAfterExit` throws for a missing version into a rejection.
  install: async (version) => installation().tryAfterExit(version),
  async discard(version) {
    // A version that can't be removed must not keep the cache from being cleared.
    await installation()
      .remove(version)
      .catch(() => {})
    await clearUpdateCache()
  },
  ask: (question) => askUser({ ...question, detail: runningClaimsWarning() + question.detail }),
  progress: new ProgressWindow(isQuitting),
  messageBox: (box) => platform().messageBox(box),
  isQuitting,
  markQuitting,
  cleanup: cleanupOnQuit,
  resume: resumeAfterCleanup,
  hideMainWindow: async () => mainWindow()?.hide(),
  showMainWindow: async () => mainWindow()?.show(),
  quit,
  exit: () => process.exit(0),
})

export function registerUpdates() {
  handle('check-for-updates', async () => {
    if (!isPackaged()) return { success: false, error: '개발 환경에서는 업데이트를 확인할 수 없습니다.' }
    return { success: true, updateInfo: await updaterService.check({ byUser: true }) }
  })
  handle('install-update', () => {
    if (!updaterService.hasDownload) return { success: false, error: '다운로드된 업데이트가 없습니다.' }
    log.info('AutoUpdater', '수동 업데이트 설치 및 재시작 중...')
    // The response must be sent before the page ends.
    setTimeout(() => void updaterService.installUpdateNow(), 100)
    return { success: true }
  })
  installAtQuit({
    isPending: () => updaterService.hasPendingUpdate(),
    install: () => updaterService.installPendingUpdate(),
  })
}

/** Reports a successful start, if `trial.ts` started this version. */
export function reportStart() {
  // The channel exists only if the parent process opened one, as `trial.ts` does with `ipc`.
  if (process.connected) process.send!(HAS_STARTED)
}

/** After a successful start all users get this version, and older ones can be removed. */
async function confirmStart() {
  // The report comes before the file changes, because `trial.ts` waits for it only for a limited
  // time and a failed write is no failed start. `confirm` must precede the removal, which compares
  // all versions with `current`.
  await firstCall
  reportStart()
  await installation().confirm(programVersion())
  await installation().removeOldVersions()
}

/** Checks for updates after the start. The main window must be open, because it shows the question. */
export async function startUpdates() {
  if (!isPackaged()) return
  void confirmStart().catch((error) => log.warn('AutoUpdater', '버전 정리 실패:', error))
  const { CORVANTA_FAILED_UPDATE: failed } = process.env
  // Child processes inherit the environment. Without this, the next update would pass the old
  // failure on through `trial.ts`, and the new version would report it again.
  delete process.env.CORVANTA_FAILED_UPDATE
  if (failed) await updaterService.showFailedStart(failed)
  if (!hasReleaseFeed())
    return log.warn('AutoUpdater', '업데이트 저장소가 설정되지 않아 업데이트 체크를 건너뜁니다.')
  await updaterService.checkForUpdates()
}
