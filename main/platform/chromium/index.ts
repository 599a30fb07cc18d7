/*
 * Runs the program's windows in Chromium processes: one main window, small windows with profiles
 * of their own, and message boxes. The fields hold what is open, so that `close` can end it all
 * before the main browser's session files are removed. Small windows compete for one permanent
 * profile, and a window that finds it taken gets a temporary folder, which is deleted after use.
 * Folders left behind by an earlier run are removed when the main window opens.
 */
import { mkdtempSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { log } from '../../log'
import { userData } from '../../paths'
import type {
  ChildWindow,
  DesktopPlatform,
  MainWindowOptions,
  MessageBox,
  PopupOptions,
  SmallWindowOptions,
} from '../index'
import { messageHeight, messageHtml } from '../message-html'
import { removeFile } from '../move-file'
import * as system from '../system'
import { PLAIN_WINDOW, smallWindowPort } from './browser-arguments'
import { launchSmallWindow } from './small-window'
import { showSystemMessage } from './system-message'
import { removeMainSession } from './main-browser'
import { ChromiumMainWindow } from './main-window'
import { ProgramBrowser } from './program-browser'

/** Desktop shell based on the installed Chrome or Chromium. */
export class ChromiumPlatform implements DesktopPlatform {
  private main: ChromiumMainWindow | null = null
  private smallWindows = new Set<ChildWindow>()
  private boxes = new Set<ProgramBrowser>()
  /**
   * Set before the launch and reset only after the profile has been cleared, so two small windows
   * opened at once never share it.
   */
  private isProfileTaken = false

  openExternal = system.openExternal
  openFile = system.openFile
  blockPowerSave = system.blockPowerSave
  processes = system.processes
  endProcess = system.endProcess
  registerScheme = system.registerScheme

  async openMainWindow(options: MainWindowOptions) {
    // The old browser must have ended first, because the new one uses the same profile.
    await this.main?.close()
    this.main = await ChromiumMainWindow.open(options, system.openExternal)
    void removeOldProfiles()
    return this.main
  }

  async openPopup(options: PopupOptions) {
    // Popups open in the main window's browser, so they need one that is still running.
    if (!this.main?.alive) throw new Error('창을 열 수 없습니다.')
    return this.main.popups.open(options)
  }

  async openSmallWindow(options: SmallWindowOptions): Promise<ChildWindow> {
    // The permanent profile remembers the last printer. Only one window at a time can use it.
    const isPermanent = !this.isProfileTaken
    const profile = isPermanent ? join(userData(), 'windows') : temporaryProfile()
    if (isPermanent) this.isProfileTaken = true
    // Runs after the window has closed or when its launch has failed. The permanent profile is
    // offered again only when it has been emptied.
    const release = async () => {
      if (!isPermanent) return remove(profile)
      await clearProfile(profile)
      this.isProfileTaken = false
    }
    try {
      const window = await launchSmallWindow(profile, options, smallWindowPort())
      this.smallWindows.add(window)
      void window.closed.then(() => {
        this.smallWindows.delete(window)
        void release()
      })
      return window
    } catch (error) {
      // Waiting here means that the profile is free again when the caller sees the error.
      await release()
      throw error
    }
  }

  async messageBox(box: MessageBox, signal?: AbortSignal) {
    // Without a `cancelId` the last button counts as cancel: 2 for three buttons, 0 for one or
    // none.
    const cancel = box.cancelId ?? Math.max(0, (box.buttons?.length ?? 1) - 1)
    try {
      const response = await this.showBox(box, signal)
      return { response: response < 0 ? cancel : response }
    } catch (error) {
      log.error('Window', `${box.title}: ${box.message}`, error)
      // If the browser can't show the box, the system shows the message. The caller then gets the
      // cancel answer, whatever the user does there.
      await showSystemMessage(box)
      return { response: cancel }
    }
  }

  /** Uses a separate browser, because the main one may have failed. Returns -1 if closed without a choice. */
  private async showBox(box: MessageBox, signal?: AbortSignal): Promise<number> {
    const profile = temporaryProfile()
    const size = { width: 460, height: messageHeight(box) }
    const browser = await ProgramBrowser.start(profile, size, [...PLAIN_WINDOW, ...smallWindowPort()])
    this.boxes.add(browser)
    try {
      const { window, devtools } = browser
      // A box that can't be centered is still usable, so this failure is ignored.
      await window.center(size.width, size.height).catch(() => {})
      await browser.showHtml(messageHtml(box))
      return await Promise.race([
        waitForChoice(browser),
        browser.whenClosed(window.targetId).then(() => -1),
        devtools.ended.then(() => -1),
        new Promise<number>((resolve) => {
          // The signal may have fired while the window was opening.
          if (signal?.aborted) resolve(-1)
          signal?.addEventListener('abort', () => resolve(-1), { once: true })
        }),
      ])
    } finally {
      // Runs after every outcome. The browser must end before its profile can be removed.
      await browser.devtools.close()
      this.boxes.delete(browser)
      void remove(profile)
    }
  }

  async close() {
    const open = [...this.boxes].map(({ devtools }) => devtools.close())
    await Promise.all([
      ...open,
      ...[...this.smallWindows].map((window) => window.close()),
      this.main?.close(),
    ])
    // Comes last, because the main browser writes these files until it ends.
    removeMainSession()
  }
}

/** Waits until the page has loaded, then for the pressed button. */
async function waitForChoice({ window, devtools }: ProgramBrowser): Promise<number> {
  let ended = false
  void devtools.ended.then(() => (ended = true))
  while (!ended) {
    // The property is missing while the page loads. Once it exists, `evaluate` also waits for a
    // promise in it, so no more polling is needed.
    if (await window.evaluate<boolean>("'choice' in window").catch(() => false))
      return window.evaluate<number>('window.choice')
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  return -1
}

const PROFILE = 'corvanta-window-'
/**
 * The process id in the name tells `removeOldProfiles` whose folder it is.
 */
const temporaryProfile = () => mkdtempSync(join(tmpdir(), `${PROFILE}${process.pid}-`))
/** Never rejects: the next start removes what is still in use. */
const remove = (profile: string) => removeFile(profile).catch(() => {})

/** Keeps only the preferences: other files would show the next user whose documents were printed. */
async function clearProfile(profile: string) {
  const folder = join(profile, 'Default')
  const names = await readdir(folder).catch(() => [])
  const others = names.filter((name) => name !== 'Preferences')
  // A file that can't be removed does not keep the others from being removed.
  await Promise.allSettled(others.map((name) => removeFile(join(folder, name))))
}

/** Removes profiles of programs that ended while a window was open. */
async function removeOldProfiles() {
  const names = await readdir(tmpdir()).catch(() => [])
  // `parseInt` stops at the hyphen, so "4321-Ab12Cd" gives 4321. Folders of running programs stay,
  // including those of this one.
  const left = names.filter(
    (name) => name.startsWith(PROFILE) && !system.isRunning(parseInt(name.slice(PROFILE.length))),
  )
  for (const name of left) await remove(join(tmpdir(), name))
}
