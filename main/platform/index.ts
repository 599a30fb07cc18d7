import type { PageSettings } from '@bridge'
import type { Page } from 'playwright-core'

/** Everything the host needs from the desktop shell. The rest of `main/` does not depend on which shell it is. */
export interface DesktopPlatform {
  openMainWindow(options: MainWindowOptions): Promise<MainWindow>
  /** A small window with the given HTML, such as the progress of a download. */
  openSmallWindow(options: SmallWindowOptions): Promise<ChildWindow>
  /** A window with an external page. It shares the main window's cookies and has no bridge. */
  openPopup(options: PopupOptions): Promise<Omit<ChildWindow, 'page'>>
  /** A message box outside the page. `response` is the index of the pressed button. Never rejects; the signal closes it. */
  messageBox(box: MessageBox, signal?: AbortSignal): Promise<{ response: number }>
  /** Opens an http, https, mailto or tel URL with the system's program for it. */
  openExternal(address: string): Promise<void>
  /** Opens a file with its default program. Returns an error text, or an empty text. */
  openFile(path: string): Promise<string>
  /** Keeps the computer awake until the returned function is called. */
  blockPowerSave(): () => void
  processes(): Promise<RunningProcess[]>
  endProcess(id: number): Promise<void>
  /** Registers this program for URLs that begin with `scheme:`. */
  registerScheme(scheme: string, command: string[]): Promise<void>
  /** Closes all windows and their browsers. */
  close(): Promise<void>
}

export interface MainWindowOptions {
  /** The folder with the built files, or the URL of the development server. */
  page: { folder: string } | { address: string }
  /** Runs in the top frame before the page's own scripts, and reaches the host through `window.corvantaPipe`. */
  script: string
  /** Published to the page as `/settings.js`. */
  settings(): Promise<PageSettings>
  /** Changes the response headers of the named external hosts. */
  responses: {
    hosts: string[]
    rewrite(address: string, headers: [string, string][], pageOrigin: string): [string, string][]
  }
  on: {
    /** A message from the page's top frame. Other frames, popups and external pages can't send any. */
    message(text: string, window: MainWindow): void
    /** The user wants to close the window. It stays open until `close` is called. */
    closeRequest(): void
    /** The page has loaded, also after a reload. */
    loaded(window: MainWindow): void
    loadFailed(failure: LoadFailure): void
    crashed(reason: string): void
    /** The window was closed without `closeRequest`, for example because its page had never loaded. */
    closed(): void
    /** The browser ended unexpectedly. */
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
  /** False after the window has closed or its page has crashed. */
  readonly alive: boolean
  readonly visible: boolean
  readonly maximized: boolean
  /** Sends a message to the page. Does nothing if there is no page. */
  send(text: string): void
  /** Whether the page still runs scripts. It does not while it shows a print dialog or a browser message. */
  responds(withinMs: number): Promise<boolean>
  /** Whether the page does not respond because its script is stuck. Takes up to this time. */
  isFrozen(withinMs: number): Promise<boolean>
  show(): Promise<void>
  hide(): Promise<void>
  /** Restores the window if it is minimised and brings it to the front. */
  focus(): Promise<void>
  minimize(): Promise<void>
  toggleMaximized(): Promise<void>
  /** Deletes cookies and cache. */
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
  /** Receives every URL before it is loaded. Return true to block it. */
  intercept?(address: string): boolean
}

export interface ChildWindow {
  readonly page: Page
  /** Resolves when the window has closed. */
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

/** Called once at startup; tests pass a mock. */
export function setPlatform(next: DesktopPlatform) {
  current = next
}
