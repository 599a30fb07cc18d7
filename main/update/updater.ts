import type { ConfirmCardRequest, UpdateInfo } from '@bridge'
import { log } from '../log'
import { failureCode, failureText } from '../failure-text'
import type { MessageBox } from '../platform'
import { buildUpdateDialogOptions, UPDATE_NOW } from './question'
import { NoReleaseError, type ProgramRelease } from './release'
import { nextCheck } from './schedule'
import { nextVersionLabel } from './version'

/** Timeouts for the clean-up before the installation, and for the program's end after it. */
const CLEANUP_TIMEOUT = 15_000
const EXIT_TIMEOUT = 5_000

/** What the updater needs from the rest of the program. */
interface App {
  version: string
  packaged: boolean
  /** True in an installation with a release feed. */
  canUpdate(): boolean
  find(): Promise<ProgramRelease | null>
  /** Downloads and checks a release, and unpacks it next to the running version. */
  prepare(release: ProgramRelease, onProgress: (percent: number) => void): Promise<void>
  /** Starts the prepared version after this process has ended. */
  install(version: string): Promise<void>
  discard(version: string): Promise<void>
  ask(question: ConfirmCardRequest): Promise<{ response: number }>
  progress: {
    showDownload(): Promise<void>
    showInstallation(): Promise<void>
    setPercent(percent: number): void
    close(): Promise<void>
  }
  messageBox(box: MessageBox): Promise<unknown>
  isQuitting(): boolean
  markQuitting(on: boolean): void
  cleanup(): Promise<void>
  /** Restarts what the clean-up ended. */
  resume(): Promise<void>
  hideMainWindow(): Promise<unknown>
  showMainWindow(): Promise<unknown>
  quit(): Promise<unknown>
  exit(): void
}

/** Problems that the user can solve: disk space and write permissions. */
const isLocalProblem = (error: unknown) => /^E(NOSPC|DQUOT|ROFS|ACCES|PERM|BUSY)$/.test(failureCode(error))

const FAILURE: MessageBox = {
  type: 'error',
  buttons: ['확인'],
  title: '업데이트 실패',
  message: '업데이트 설치에 실패했습니다.',
}
const STILL_USABLE = '프로그램은 현재 버전으로 계속 사용할 수 있습니다.'

const text = (error: unknown) => (error instanceof Error ? error.message : String(error))
const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time).unref())

/**
 * Keeps the installed program up to date. Downloads a new release while it asks the user: "now" installs it and restarts
 * the program, "later" installs it when the program quits.
 */
export class UpdaterService {
  private isUpdating = false
  private hasNoReleases = false
  private previewRunning = false
  private pendingUpdate = false
  private release: ProgramRelease | null = null
  private downloading: Promise<void> | null = null
  private updateDownloaded = false
  private question: Promise<void> | null = null

  constructor(private app: App) {}

  /** Finds and downloads an update, and asks the user. After "later", asks again only with `byUser`. */
  async check({ byUser = false } = {}): Promise<UpdateInfo | null> {
    let found: ProgramRelease | null
    try {
      found = await this.app.find()
    } catch (error) {
      this.reportFeed(error)
      throw error
    }
    if (!found) {
      log.info('AutoUpdater', '최신 버전 사용 중')
      return null
    }
    log.info('AutoUpdater', '새 버전 발견:', found.version)
    this.fetch(found)
    if (!this.isUpdating && (byUser || !this.pendingUpdate))
      this.question ??= this.showUpdateDialog(found).finally(() => (this.question = null))
    const { version, releaseName, releaseDate } = found
    return { version, releaseName, releaseDate }
  }

  /** Automatic check: logs errors instead of throwing them. */
  async checkForUpdates() {
    if (!this.app.canUpdate() || this.hasNoReleases || this.isUpdating || this.app.isQuitting()) return
    await this.check().catch((error) => log.warn('AutoUpdater', '체크 실패:', text(error)))
  }

  /** Checks for updates at fixed hours. */
  scheduleAutoUpdate() {
    if (!this.app.canUpdate()) return
    const next = () => {
      const now = new Date()
      const timer = setTimeout(
        () => {
          log.info('AutoUpdater', '주기적 업데이트 체크...')
          void this.checkForUpdates().finally(next)
        },
        nextCheck(now).getTime() - now.getTime(),
      )
      timer.unref()
    }
    next()
  }

  private reportFeed(error: unknown) {
    const missing = error instanceof NoReleaseError || /404|latest\.yml|crawlers-latest/i.test(text(error))
    if (!missing) return log.error('AutoUpdater', '오류:', text(error))
    if (!this.hasNoReleases) log.warn('AutoUpdater', '릴리즈 없음 - 앱 정상 실행')
    this.hasNoReleases = true
  }

  private fetch(release: ProgramRelease) {
    if (this.downloading && this.release?.version === release.version) return
    this.release = release
    this.updateDownloaded = false
    let shown = 0
    const download = this.app.prepare(release, (percent) => {
      if (percent === shown) return
      shown = percent
      this.app.progress.setPercent(percent)
    })
    const done = download.then(() => {
      log.info('AutoUpdater', '다운로드 완료:', release.version)
      if (this.downloading === done) this.updateDownloaded = true
    })
    this.downloading = done
    done.catch((error) => {
      log.error('AutoUpdater', '오류:', text(error))
      // The next check tries again.
      if (this.downloading === done) this.downloading = null
    })
  }

  private askUpdateChoice(version: string) {
    return this.app.ask(buildUpdateDialogOptions(this.app.version, version))
  }

  private async showUpdateDialog(release: ProgramRelease) {
    try {
      const { response } = await this.askUpdateChoice(release.version)
      if (response !== UPDATE_NOW || this.app.isQuitting()) {
        if (response !== UPDATE_NOW) log.info('AutoUpdater', '사용자가 업데이트를 연기함.')
        this.pendingUpdate = true
        return
      }
    } catch (error) {
      log.error('AutoUpdater', '업데이트 대화상자 오류:', text(error))
      this.pendingUpdate = true
      return
    }
    if (!this.updateDownloaded) {
      try {
        await this.app.progress.showDownload()
        await (this.downloading ?? Promise.reject(new Error('다운로드된 업데이트가 없습니다.')))
      } catch (error) {
        log.error('AutoUpdater', '다운로드 실패:', text(error))
        await this.app.progress.close()
        if (isLocalProblem(error)) await this.showFailure(error)
        return
      }
    }
    await this.installUpdateNow()
  }

  get hasDownload() {
    return this.updateDownloaded
  }

  /** Installs the downloaded update and starts the program again. */
  async installUpdateNow() {
    const { app, release } = this
    if (!release || !this.updateDownloaded || this.isUpdating) return
    this.isUpdating = true
    // Otherwise the clean-up would install the update, too.
    this.pendingUpdate = false
    app.markQuitting(true)
    try {
      await app.progress
        .showInstallation()
        .catch((error) => log.warn('AutoUpdater', '설치 창 표시 실패:', text(error)))
      await app.hideMainWindow().catch(() => {})
      await Promise.race([app.cleanup(), pause(CLEANUP_TIMEOUT)]).catch((error) =>
        log.warn('AutoUpdater', '정리 중 오류 (계속 진행):', text(error)),
      )
      await app.install(release.version)
    } catch (error) {
      log.error('AutoUpdater', 'quitAndInstall 실패:', text(error))
      return this.resumeAfterFailure(release.version, error)
    }
    setTimeout(() => {
      log.warn('AutoUpdater', '강제 종료 실행')
      app.exit()
    }, EXIT_TIMEOUT).unref()
    await app.quit()
  }

  private async resumeAfterFailure(version: string, error: unknown) {
    const { app } = this
    this.isUpdating = false
    app.markQuitting(false)
    this.reset()
    await app.discard(version)
    await app.progress.close()
    await app.resume()
    await app.showMainWindow().catch(() => {})
    await this.showFailure(error)
  }

  private showFailure(error: unknown) {
    const detail = `${STILL_USABLE}\n다음 실행 시 자동으로 다시 시도됩니다.\n\n${failureText(error)}`
    return this.app.messageBox({ ...FAILURE, detail })
  }

  /** Tells the user that the new version did not start and this one is running again. */
  showFailedStart(version: string) {
    const detail = `${STILL_USABLE}\n새 버전 (v${version})이 시작되지 않아 이전 버전으로 돌아왔습니다. 다음 버전이 나오면 업데이트됩니다.`
    return this.app.messageBox({ ...FAILURE, detail })
  }

  private reset() {
    this.release = this.downloading = null
    this.updateDownloaded = this.pendingUpdate = false
  }

  hasPendingUpdate() {
    return this.pendingUpdate && this.updateDownloaded
  }

  /** The last step before the program ends. */
  async installPendingUpdate(): Promise<boolean> {
    const { release } = this
    if (!release || !this.hasPendingUpdate()) return false
    log.info('AutoUpdater', '대기 중인 업데이트 설치 시작...')
    try {
      this.isUpdating = true
      await this.app.install(release.version)
      return true
    } catch (error) {
      log.error('AutoUpdater', '대기 업데이트 설치 실패:', text(error))
      await this.app.discard(release.version)
      return false
    }
  }

  /** Shows the question and both windows without an update, for developers. */
  async previewUpdateFlow(): Promise<{ ok: true; step: string } | { ok: false; reason: string }> {
    if (this.app.packaged) return { ok: false, reason: 'packaged' }
    if (this.isUpdating) return { ok: false, reason: 'updating' }
    if (this.previewRunning) return { ok: false, reason: 'already_running' }
    this.previewRunning = true
    const { progress, version } = this.app
    try {
      const { response } = await this.askUpdateChoice(nextVersionLabel(version))
      if (response !== UPDATE_NOW) return { ok: true, step: 'dialog' }
      await progress.showDownload()
      for (let percent = 0; percent <= 100; percent += 10) {
        progress.setPercent(percent)
        await new Promise((resolve) => setTimeout(resolve, 150))
      }
      await progress.showInstallation()
      await new Promise((resolve) => setTimeout(resolve, 2000))
      return { ok: true, step: 'installing' }
    } catch (error) {
      log.error('AutoUpdater', '업데이트 창 미리보기 실패:', text(error))
      return { ok: false, reason: text(error) }
    } finally {
      await progress.close()
      this.previewRunning = false
    }
  }
}
