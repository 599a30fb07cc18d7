import type { ClaimResult, ClaimTask, SentClaim } from './claims'
import type {
  AutoCrawlRequest,
  AutoCrawlStatus,
  CrawlerUpdateResult,
  CrawlFile,
  CrawlingStatus,
  CrawlProgress,
  CrawlResult,
  CrawlTask,
  FinishedCrawl,
  LatestVersions,
  PrewarmRequest,
  RunningCrawl,
  SavedCrawlFile,
  StopAnswer,
} from './crawl'
import type {
  Answer,
  CatalogCredentials,
  CatalogDepositResult,
  CatalogFallback,
  CatalogOrderer,
  CatalogOrderItem,
  CatalogOrderResult,
  ConfirmCardRequest,
  ConsoleLogEntry,
  Failed,
  IpcApiRequest,
  IpcApiResponse,
  KakaoDeepLink,
  KakaoLoginAnswer,
  PdfRequestOptions,
  SavedFile,
  UpdateInfo,
  UploadRequest,
} from './records'

/** Calls that the host answers once. The page's object, the host's registration and the completeness test follow from this. */
export interface Requests {
  'toggle-dev-tools': () => Answer
  'reload-page': () => Answer
  'force-reload-page': () => Answer
  /** A bare address only opens the product page; anything more fills the shop's cart and order form. */
  'open-catalog-url': (
    items: CatalogOrderItem | string | (CatalogOrderItem | string)[],
    credentials?: CatalogCredentials | null,
    deliveryRequest?: string,
    orderer?: CatalogOrderer | null,
  ) => Answer<CatalogOrderResult | CatalogFallback>
  'check-catalog-deposit': (
    credentials: CatalogCredentials | null | undefined,
    siteId: string,
  ) => CatalogDepositResult
  'api-request': (request: IpcApiRequest) => IpcApiResponse
  'read-html-file': (
    name: string,
  ) => { success: true; content: string; fileName: string } | (Failed & { content?: null })
  'upload-file': (request: UploadRequest) => IpcApiResponse
  'download-file': (request: { url: string; fileName: string }) => Answer<SavedFile & { openError?: string }>
  'save-file': (request: { fileName: string; base64Data: string }) => Answer<SavedFile>
  'print-to-pdf': (request: { htmlContent: string; options?: PdfRequestOptions }) => Answer<{ data: string }>
  'url-to-pdf': (request: { url: string; options?: PdfRequestOptions }) => Answer<{ data: string }>
  'merge-pdfs': (request: { pdfBuffers: string[] }) => Answer<{ data: string }>
  'save-pdf': (request: { fileName: string; pdfData: string }) => Answer<SavedFile>
  /** Answers as soon as the print dialog is on its way. */
  'print-document': (request: {
    htmlContent: string
    options?: Pick<PdfRequestOptions, 'printBackground'>
  }) => Answer
  'open-file': (request: { filePath: string }) => Answer
  'download-virtual-excel': (rows: unknown) => Answer<{ base64Data: string }>
  'start-auto-crawling': (request: AutoCrawlRequest) => Answer<{ message: string }>
  'start-crawling': (task: CrawlTask & { __runId?: string }) => CrawlResult
  'get-running-crawls': () => RunningCrawl[]
  'prewarm-nhis': (request: PrewarmRequest) => Answer | { success: false; skipped: true }
  /**
   * Names what to stop: one run by its `claimId` or id, or a category ("claim", "nhis-register" ...). Without a name,
   * everything that pages started. Answers when it has ended.
   */
  'stop-crawling': (what?: string | number) => StopAnswer
  /** Claims of a company that went out or may have, the latest first. */
  'get-sent-claims': (companyKey: string | number) => SentClaim[]
  /** The user has looked at the insurer's claim history: the claim is there, or it is not and may go out again. */
  'settle-claim': (id: string, received: boolean) => Answer
  'get-crawling-status': (category?: string) => CrawlingStatus
  'save-crawling-files': (request: {
    claimId: string | number
    files: CrawlFile[]
  }) => Answer<{ files: SavedCrawlFile[]; failed: { name: string; error: string }[]; tempDir: string }>
  'get-branch-id': () => string
  'get-app-versions': () => { appVersion: string; crawlerVersion: string }
  /** `updated` is true once after each program update. */
  'consume-app-update-flag': () => {
    updated: boolean
    previousVersion: string | null
    currentVersion: string
  }
  'update-crawlers-now': () => CrawlerUpdateResult
  'check-latest-versions': () => LatestVersions
  'capture-popup-window': (request: {
    url: string
    windowName?: string
    width?: number
    height?: number
  }) => Answer<{ imageData: string; width: number; height: number }>
  /** `updateInfo` is null when the program is up to date. */
  'check-for-updates': () => Answer<{ updateInfo: UpdateInfo | null }>
  'install-update': () => Answer
  'kakao-login': (request: { authUrl: string; redirectUri: string }) => KakaoLoginAnswer
  'kakao-open-external': (url: string) => Answer
  'kakao-deeplink-ready': () => KakaoDeepLink | null
  'confirm-card:pull': () => ConfirmCardRequest | null
  'confirm-card:respond': (index: number) => true
  'is-window-maximized': () => boolean
  /** Secrets at rest: the host encrypts and decrypts single fields with a key that never leaves it. */
  'protect-secrets': (plain: string[]) => string[]
  'reveal-secrets': (kept: string[]) => string[]
}

/** Messages that get no answer. */
export interface Messages {
  'automation-settings:update': (settings: unknown) => void
  'update-branch-id': (branchId: string) => void
  'minimize-window': () => void
  'maximize-window': () => void
  'close-window': () => void
}

/** What the host tells the page. */
export interface Events {
  'auto-crawling-result': AutoCrawlStatus
  'crawling-finished': FinishedCrawl
  'crawling-progress': CrawlProgress
  'nhis-login-failed': { reason?: string }
  'update-status': unknown
  'update-progress': unknown
  'crawling-log': unknown
  'console-log': ConsoleLogEntry
  'kakao-deeplink': KakaoDeepLink
  'confirm-card:show': undefined
  'window-maximize-changed': boolean
}

export type RequestChannel = keyof Requests
export type MessageChannel = keyof Messages
export type EventChannel = keyof Events

/** Channels of the bridge that have no handler in the host: calling one is refused. */
export const UNSERVED_CHANNELS = [
  'automation-settings:delete',
  'automation-settings:get',
  'close-browser',
  'get-crawling-progress',
  'kill-crawling-process',
  'generate-uuid',
  'oxygen-claim-list',
  'oxygen-claim',
  'diabetes-submit-claim-list',
  'diabetes-submit-claim',
  'assistance-submit-claim',
] as const
export type UnservedChannel = (typeof UNSERVED_CHANNELS)[number]

type Call<C extends RequestChannel> = (...args: Parameters<Requests[C]>) => Promise<ReturnType<Requests[C]>>
type Subscribe<E extends EventChannel> = (callback: (payload: Events[E]) => void) => () => void
type Refused = (request?: unknown) => Promise<never>

/** The page's only way to the host. */
export interface DesktopBridge {
  readonly isDesktop: true
  toggleDevTools: Call<'toggle-dev-tools'>
  reloadPage: Call<'reload-page'>
  forceReloadPage: Call<'force-reload-page'>
  openCatalogUrl: Call<'open-catalog-url'>
  checkCatalogDeposit: Call<'check-catalog-deposit'>
  apiRequest(
    method: string,
    url: string,
    data?: unknown,
    headers?: Record<string, string>,
    timeout?: number,
    sslOptions?: unknown,
  ): Promise<IpcApiResponse>
  automation: { saveSettings(settings: unknown): void; deleteSettings: Refused; getSettings: Refused }
  readHtmlFile: Call<'read-html-file'>
  uploadFile(
    type: string,
    formData: Record<string, unknown>,
    config?: UploadRequest['config'],
  ): Promise<IpcApiResponse>
  downloadFile(url: string, fileName: string): Promise<ReturnType<Requests['download-file']>>
  saveFile(fileName: string, base64Data: string): Promise<ReturnType<Requests['save-file']>>
  printToPDF: Call<'print-to-pdf'>
  urlToPDF: Call<'url-to-pdf'>
  mergePDFs: Call<'merge-pdfs'>
  savePDF: Call<'save-pdf'>
  printDocument: Call<'print-document'>
  openFile: Call<'open-file'>
  downloadVirtualExcel: Call<'download-virtual-excel'>
  startAutoCrawling: Call<'start-auto-crawling'>
  onAutoCrawlingResult: Subscribe<'auto-crawling-result'>
  /** A claim always answers its outcome and never rejects. */
  startCrawling(task: ClaimTask): Promise<ClaimResult>
  startCrawling(task: CrawlTask): Promise<CrawlResult>
  getRunningCrawls: Call<'get-running-crawls'>
  onCrawlingFinished: Subscribe<'crawling-finished'>
  prewarmNhis: Call<'prewarm-nhis'>
  stopCrawling: Call<'stop-crawling'>
  getSentClaims: Call<'get-sent-claims'>
  settleClaim: Call<'settle-claim'>
  closeBrowser: Refused
  getCrawlingProgress: Refused
  onCrawlingProgress: Subscribe<'crawling-progress'>
  onNhisLoginFailed: Subscribe<'nhis-login-failed'>
  killCrawlingProcess: Refused
  saveCrawlingFiles: Call<'save-crawling-files'>
  updateBranchId(branchId: string): void
  getBranchId: Call<'get-branch-id'>
  getAppVersions: Call<'get-app-versions'>
  consumeAppUpdateFlag: Call<'consume-app-update-flag'>
  updateCrawlersNow: Call<'update-crawlers-now'>
  checkLatestVersions: Call<'check-latest-versions'>
  generateUUID: Refused
  capturePopupWindow: Call<'capture-popup-window'>
  oxygenSubmitClaimList: Refused
  oxygenSubmitClaim: Refused
  diabetesSubmitClaimList: Refused
  diabetesSubmitClaim: Refused
  assistanceSubmitClaim: Refused
  checkForUpdates: Call<'check-for-updates'>
  installUpdate: Call<'install-update'>
  onUpdateStatus: Subscribe<'update-status'>
  onUpdateProgress: Subscribe<'update-progress'>
  removeAllListeners(channel: EventChannel): void
  onCrawlingLog: Subscribe<'crawling-log'>
  onConsoleLog: Subscribe<'console-log'>
  kakaoLogin(authUrl: string, redirectUri: string): Promise<KakaoLoginAnswer>
  kakaoOpenExternal: Call<'kakao-open-external'>
  onKakaoDeepLink: Subscribe<'kakao-deeplink'>
  takePendingKakaoDeepLink: Call<'kakao-deeplink-ready'>
  onConfirmCard(callback: () => void): () => void
  pullConfirmCard: Call<'confirm-card:pull'>
  respondConfirmCard: Call<'confirm-card:respond'>
  minimizeWindow(): void
  maximizeWindow(): void
  closeWindow(): void
  isWindowMaximized: Call<'is-window-maximized'>
  onWindowMaximizeChanged: Subscribe<'window-maximize-changed'>
  protectSecrets: Call<'protect-secrets'>
  revealSecrets: Call<'reveal-secrets'>
}

declare global {
  interface Window {
    DesktopBridge?: DesktopBridge
  }
}
