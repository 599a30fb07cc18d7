import type { PageSettings } from '@bridge'
import type { Page } from 'playwright-core'

/** What the host asks of the desktop. Nothing else in `main/` knows which shell it stands on. */
export interface DesktopPlatform {
  openMainWindow(options: MainWindowOptions): Promise<MainWindow>
  /** A small window that shows a page built in memory, such as the progress of a download. */
  openSmallWindow(options: SmallWindowOptions): Promise<ChildWindow>
  /** A window on an outside page, with the cookies of the main window and without the bridge. */
  openPopup(options: PopupOptions): Promise<Omit<ChildWindow, 'page'>>
  /**
   * A question or notice outside the page; `response` is the index of the chosen button. Never rejects. The signal closes
   * it unanswered.
   */
  messageBox(box: MessageBox, signal?: AbortSignal): Promise<{ response: number }>
  /** Hands an address to the system: http, https, mailto and tel only. */
  openExternal(address: string): Promise<void>
  /** Opens a file with its usual program; answers an error text, or the empty text. */
  openFile(path: string): Promise<string>
  /** Keeps the computer awake until the returned function is called. */
  blockPowerSave(): () => void
  processes(): Promise<RunningProcess[]>
  endProcess(id: number): Promise<void>
  /** Registers this program for addresses that begin with `scheme:`. */
  registerScheme(scheme: string, command: string[]): Promise<void>
  /** Ends the browser and everything that was opened. */
  close(): Promise<void>
}

export interface MainWindowOptions {
  /** Where the page lies: the folder with the built files, or the address of the page server. */
  page: { folder: string } | { address: string }
  /** Runs in the top frame before the page's own scripts, and finds the way to the host as `window.corvantaPipe`. */
  script: string
  /** Published to the page as `/settings.js`. */
  settings(): Promise<PageSettings>
  /** Changes the response headers of single outside hosts. */
  responses: {
    hosts: string[]
    rewrite(address: string, headers: [string, string][], pageOrigin: string): [string, string][]
  }
  on: {
    /** What the page's top frame says. Frames, child windows and foreign pages are not heard. */
    message(text: string, window: MainWindow): void
    /** The user wants to close the window. It stays open until `close` is called. */
    closeRequest(): void
    /** The page is loaded, at first and after every reload. */
    loaded(window: MainWindow): void
    loadFailed(failure: LoadFailure): void
    crashed(reason: string): void
    /** The user closed a window that could not hold the question back, such as one whose page never came. */
    closed(): void
    /** The whole window ended without anybody having closed it. */
    lost(): void
    maximizeChanged(maximized: boolean): void
    shortcut(keys: string): void
  }
}

export interface LoadFailure {
  code: string
  description: string
  address: string
}

export interface MainWindow {
  /** False once the window is gone or its page has crashed. */
  readonly alive: boolean
  readonly visible: boolean
  readonly maximized: boolean
  /** Says something to the page; without a living page nothing happens. */
  send(text: string): void
  /** Whether the page still runs its scripts. One that shows a print dialog or a message does not either. */
  responds(withinMs: number): Promise<boolean>
  /** Whether the page does not respond because it is busy without end. Takes this time to find out. */
  isFrozen(withinMs: number): Promise<boolean>
  show(): Promise<void>
  hide(): Promise<void>
  /** Restores the window if it is minimised and brings it to the front. */
  focus(): Promise<void>
  minimize(): Promise<void>
  toggleMaximized(): Promise<void>
  /** Removes the cookies and the cache of the pages that were shown. */
  clearBrowsingData(): Promise<void>
  reload(options?: { ignoreCache?: boolean }): Promise<void>
  toggleDevTools(): Promise<boolean>
  close(): Promise<void>
}

export interface SmallWindowOptions {
  width: number
  height: number
  title: string
  html: string
}

export interface PopupOptions {
  width: number
  height: number
  address: string
  /** Sees every address before it is loaded; true stops it there. */
  intercept?(address: string): boolean
}

export interface ChildWindow {
  readonly page: Page
  /** Settles when the window is gone. */
  readonly closed: Promise<void>
  close(): Promise<void>
}

export interface MessageBox {
  type?: 'none' | 'info' | 'question' | 'warning' | 'error'
  title: string
  message: string
  detail?: string
  buttons?: string[]
  defaultId?: number
  cancelId?: number
}

export interface RunningProcess {
  id: number
  parent: number
  name: string
  command: string
}

let current: DesktopPlatform | null = null

export function platform(): DesktopPlatform {
  if (!current) throw new Error('The desktop platform is not set up yet')
  return current
}

/** Set once at start; a test may put its own in place. */
export function setPlatform(next: DesktopPlatform) {
  current = next
}
