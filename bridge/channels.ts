import type { SentClaim } from './claims'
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

/** A channel between page and host. `shape` is its type: a function, or the payload of an event. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- a channel of whatever shape
export interface Channel<Kind extends string = string, Name extends string = string, Shape = any> {
  kind: Kind
  name: Name
  /** Logged in the page's console at every use; a call's text that ends in a colon is followed by the arguments. */
  log?: string
  shape: Shape
}
const channel =
  <Kind extends string>(kind: Kind) =>
  <Name extends string>(name: Name, log?: string) =>
  <Shape>() =>
    ({ kind, name, log }) as Channel<Kind, Name, Shape>

/** The host responds once. */
const request = channel('request')
/** The host does not respond. */
const message = channel('message')
/** Sent by the host to the page. */
const event = channel('event')
/** The host has no handler for it, and the call rejects. */
const refused = (name: string, log?: string) => channel('refused')(name, log)<(request?: unknown) => never>()

/**
 * All channels between page and host. A new channel needs one line here. The page's method on `DesktopBridge` and the
 * types of the host's `handle`, `listen` and `send` are derived from it.
 */
export const CHANNELS = {
  // The window
  toggleDevTools: request('toggle-dev-tools')<() => Answer>(),
  reloadPage: request('reload-page')<() => Answer>(),
  forceReloadPage: request('force-reload-page')<() => Answer>(),
  isWindowMaximized: request('is-window-maximized')<() => boolean>(),
  onWindowMaximizeChanged: event('window-maximize-changed')<boolean>(),
  minimizeWindow: message('minimize-window')<() => void>(),
  maximizeWindow: message('maximize-window')<() => void>(),
  closeWindow: message('close-window')<() => void>(),
  onConsoleLog: event('console-log')<ConsoleLogEntry>(),

  // Questions of the host
  onConfirmCard: event('confirm-card:show')<undefined>(),
  pullConfirmCard: request('confirm-card:pull')<() => ConfirmCardRequest | null>(),
  respondConfirmCard: request('confirm-card:respond')<(index: number) => true>(),

  // The central server
  apiRequest: request('api-request')<(request: IpcApiRequest) => IpcApiResponse>(),
  uploadFile: request('upload-file')<(request: UploadRequest) => IpcApiResponse>(),
  downloadFile:
    request('download-file')<
      (request: { url: string; fileName: string }) => Answer<SavedFile & { openError?: string }>
    >(),
  downloadVirtualExcel:
    request('download-virtual-excel')<(rows: unknown) => Answer<{ base64Data: string }>>(),
  updateBranchId: message('update-branch-id')<(branchId: string) => void>(),
  getBranchId: request('get-branch-id')<() => string>(),

  // Documents and files
  readHtmlFile:
    request('read-html-file')<
      (name: string) => { success: true; content: string; fileName: string } | (Failed & { content?: null })
    >(),
  saveFile: request('save-file')<(request: { fileName: string; base64Data: string }) => Answer<SavedFile>>(),
  openFile: request('open-file')<(request: { filePath: string }) => Answer>(),
  printToPDF:
    request('print-to-pdf')<
      (request: { htmlContent: string; options?: PdfRequestOptions }) => Answer<{ data: string }>
    >(),
  urlToPDF:
    request('url-to-pdf')<
      (request: { url: string; options?: PdfRequestOptions }) => Answer<{ data: string }>
    >(),
  mergePDFs: request('merge-pdfs')<(request: { pdfBuffers: string[] }) => Answer<{ data: string }>>(),
  savePDF: request('save-pdf')<(request: { fileName: string; pdfData: string }) => Answer<SavedFile>>(),
  /** Resolves without waiting for the print dialog to close. */
  printDocument:
    request('print-document')<
      (request: { htmlContent: string; options?: Pick<PdfRequestOptions, 'printBackground'> }) => Answer
    >(),
  capturePopupWindow:
    request('capture-popup-window')<
      (request: {
        url: string
        windowName?: string
        width?: number
        height?: number
      }) => Answer<{ imageData: string; width: number; height: number }>
    >(),

  // Automation
  startCrawling: request('start-crawling')<(task: CrawlTask & { __runId?: string }) => CrawlResult>(),
  getRunningCrawls: request('get-running-crawls')<() => RunningCrawl[]>(),
  /**
   * Stops one run by its `claimId` or id, or a category ("claim", "nhis-register" ...). Without an argument, stops all
   * runs that pages started. Resolves when they have ended.
   */
  stopCrawling: request('stop-crawling')<(what?: string | number) => StopAnswer>(),
  /** A company's claims that were sent or may have been sent, newest first. */
  getSentClaims: request('get-sent-claims')<(companyKey: string | number) => SentClaim[]>(),
  saveCrawlingFiles:
    request('save-crawling-files')<
      (request: {
        claimId: string | number
        files: CrawlFile[]
      }) => Answer<{ files: SavedCrawlFile[]; failed: { name: string; error: string }[]; tempDir: string }>
    >(),
  prewarmNhis:
    request('prewarm-nhis')<(request: PrewarmRequest) => Answer | { success: false; skipped: true }>(),
  onCrawlingProgress: event('crawling-progress')<CrawlProgress>(),
  onCrawlingFinished: event('crawling-finished')<FinishedCrawl>(),
  onNhisLoginFailed: event('nhis-login-failed')<{ reason?: string }>(),
  startAutoCrawling:
    request('start-auto-crawling')<(request: AutoCrawlRequest) => Answer<{ message: string }>>(),
  onAutoCrawlingResult: event('auto-crawling-result')<AutoCrawlStatus>(),
  onCrawlingLog: event('crawling-log')<unknown>(),

  // Supplier shops
  /** A plain URL only opens the product page; anything more fills the shop's cart and order form. */
  openCatalogUrl:
    request('open-catalog-url')<
      (
        items: CatalogOrderItem | string | (CatalogOrderItem | string)[],
        credentials?: CatalogCredentials | null,
        deliveryRequest?: string,
        orderer?: CatalogOrderer | null,
      ) => Answer<CatalogOrderResult | CatalogFallback>
    >(),
  checkCatalogDeposit:
    request('check-catalog-deposit')<
      (credentials: CatalogCredentials | null | undefined, siteId: string) => CatalogDepositResult
    >(),

  // Versions
  getAppVersions: request('get-app-versions')<() => { appVersion: string; crawlerVersion: string }>(),
  /** `updated` is true once after each program update. */
  consumeAppUpdateFlag: request('consume-app-update-flag')<
    () => {
      updated: boolean
      previousVersion: string | null
      currentVersion: string
    }
  >(),
  /** `updateInfo` is null when the program is up to date. */
  checkForUpdates: request('check-for-updates', '수동 업데이트 확인 요청')<
    () => Answer<{ updateInfo: UpdateInfo | null }>
  >(),
  installUpdate: request('install-update', '업데이트 설치 요청')<() => Answer>(),
  onUpdateStatus: event('update-status', '업데이트 상태')<unknown>(),
  onUpdateProgress: event('update-progress', '업데이트 진행률')<unknown>(),
  updateCrawlersNow: request('update-crawlers-now')<() => CrawlerUpdateResult>(),
  checkLatestVersions: request('check-latest-versions')<() => LatestVersions>(),

  // Sign-in
  kakaoLogin:
    request('kakao-login')<(request: { authUrl: string; redirectUri: string }) => KakaoLoginAnswer>(),
  kakaoOpenExternal: request('kakao-open-external')<(url: string) => Answer>(),
  onKakaoDeepLink: event('kakao-deeplink')<KakaoDeepLink>(),
  takePendingKakaoDeepLink: request('kakao-deeplink-ready')<() => KakaoDeepLink | null>(),
  /** The host encrypts and decrypts single fields for storage. The key never leaves it. */
  protectSecrets: request('protect-secrets')<(plain: string[]) => string[]>(),
  revealSecrets: request('reveal-secrets')<(encrypted: string[]) => string[]>(),
  /** Called at logout: deletes the host's key and its browser's cookies and cache. */
  forgetUser: request('forget-user')<() => Answer>(),

  // Channels without a service. The page has the settings in the group `automation`.
  saveSettings: message('automation-settings:update')<(settings: unknown) => void>(),
  deleteSettings: refused('automation-settings:delete'),
  getSettings: refused('automation-settings:get'),
  closeBrowser: refused('close-browser'),
  getCrawlingProgress: refused('get-crawling-progress'),
  killCrawlingProcess: refused('kill-crawling-process'),
  generateUUID: refused('generate-uuid', 'UUID 생성 요청'),
  oxygenSubmitClaimList: refused('oxygen-claim-list', '산소발생기 청구위임내역등록 요청:'),
  oxygenSubmitClaim: refused('oxygen-claim', '산소발생기 청구등록 요청:'),
  diabetesSubmitClaimList: refused('diabetes-submit-claim-list', '당뇨소모성재료 청구위임내역등록 요청:'),
  diabetesSubmitClaim: refused('diabetes-submit-claim', '당뇨소모성재료 청구등록 요청'),
  assistanceSubmitClaim: refused('assistance-submit-claim', '보조기기 청구등록 요청'),
}

type Declared = (typeof CHANNELS)[keyof typeof CHANNELS]
type OfKind<Kind> = { [C in Extract<Declared, { kind: Kind }> as C['name']]: C['shape'] }

export type Requests = OfKind<'request'> & {
  /** Used inside the host only. */
  'get-crawling-status': (category?: string) => CrawlingStatus
}
export type Messages = OfKind<'message'>
export type Events = OfKind<'event'>
export type RequestChannel = keyof Requests
export type MessageChannel = keyof Messages
export type EventChannel = keyof Events
