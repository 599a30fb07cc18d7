import type {
  DesktopBridge,
  EventChannel,
  Events,
  MessageChannel,
  RequestChannel,
  Requests,
  UnservedChannel,
} from './channels'

/** The way to the host, whatever carries it. */
export interface HostLine {
  /** Settles with the host's answer; rejects with the host's own text. */
  request(channel: string, args: unknown[]): Promise<any>
  message(channel: string, args: unknown[]): void
  subscribe(event: string, listener: (payload: any) => void): () => void
  unsubscribeAll(event: string): void
}

const RANDOM = 'abcdefghijklmnopqrstuvwxyz0123456789'
const runId = () =>
  `run_${Date.now()}_${Array.from({ length: 6 }, () => RANDOM[Math.floor(Math.random() * RANDOM.length)]).join('')}`

const withoutPassword = (request: any) =>
  request && typeof request === 'object'
    ? Object.fromEntries(Object.entries(request).filter(([key]) => !/pass|_pw$/i.test(key)))
    : request

/** How long a page still owns a crawl after its answer: the event about its end may come a little later. */
const OWNED_AFTER_END = 5000

/** The page's only way to the host: a record of functions over one line. */
export function createDesktopBridge(line: HostLine): DesktopBridge {
  const ownRuns = new Set<string>()

  const request =
    <C extends RequestChannel>(channel: C) =>
    (...args: Parameters<Requests[C]>): Promise<ReturnType<Requests[C]>> =>
      line.request(channel, args)
  const message =
    <C extends MessageChannel>(channel: C) =>
    (...args: unknown[]) =>
      line.message(channel, args)
  const on =
    <E extends EventChannel>(event: E, log?: [received: string, removed: string]) =>
    (callback: (payload: Events[E]) => void) => {
      const end = line.subscribe(event, (payload) => {
        if (log) console.log(log[0], payload)
        if (typeof callback === 'function') callback(payload)
      })
      return () => {
        if (log) console.log(log[1])
        end()
      }
    }
  /** A request that the host refuses; no page makes it. */
  const refused =
    (channel: UnservedChannel, log?: string) =>
    (payload?: unknown): Promise<never> => {
      if (log) console.log(...(log.endsWith(':') ? [log, withoutPassword(payload)] : [log]))
      return line.request(channel, payload === undefined ? [] : [payload]) as Promise<never>
    }
  const logged =
    <A extends unknown[], R>(text: string, call: (...args: A) => R) =>
    (...args: A) => {
      console.log(text)
      return call(...args)
    }

  return {
    isDesktop: true,
    toggleDevTools: request('toggle-dev-tools'),
    reloadPage: request('reload-page'),
    forceReloadPage: request('force-reload-page'),
    openCatalogUrl: request('open-catalog-url'),
    checkCatalogDeposit: request('check-catalog-deposit'),
    apiRequest: (method, url, data, headers, timeout) =>
      line.request('api-request', [{ method, url, data, headers, timeout }]),
    automation: {
      saveSettings: message('automation-settings:update'),
      deleteSettings: refused('automation-settings:delete'),
      getSettings: refused('automation-settings:get'),
    },
    readHtmlFile: request('read-html-file'),
    uploadFile: (type, formData, config = {}) => line.request('upload-file', [{ type, formData, config }]),
    downloadFile: (url, fileName) => line.request('download-file', [{ url, fileName }]),
    saveFile: (fileName, base64Data) => line.request('save-file', [{ fileName, base64Data }]),
    printToPDF: request('print-to-pdf'),
    urlToPDF: request('url-to-pdf'),
    mergePDFs: request('merge-pdfs'),
    savePDF: request('save-pdf'),
    printDocument: request('print-document'),
    openFile: request('open-file'),
    downloadVirtualExcel: request('download-virtual-excel'),
    startAutoCrawling: request('start-auto-crawling'),
    onAutoCrawlingResult: on('auto-crawling-result'),
    startCrawling: (task) => {
      const id = runId()
      ownRuns.add(id)
      return line
        .request('start-crawling', [{ ...task, __runId: id }])
        .finally(() => setTimeout(() => ownRuns.delete(id), OWNED_AFTER_END))
    },
    getRunningCrawls: request('get-running-crawls'),
    onCrawlingFinished: (callback) =>
      on('crawling-finished')((run) => callback({ ...run, owned: ownRuns.has(run.id) })),
    prewarmNhis: request('prewarm-nhis'),
    stopCrawling: request('stop-crawling'),
    getSentClaims: request('get-sent-claims'),
    settleClaim: request('settle-claim'),
    closeBrowser: refused('close-browser'),
    getCrawlingProgress: refused('get-crawling-progress'),
    onCrawlingProgress: on('crawling-progress'),
    onNhisLoginFailed: on('nhis-login-failed'),
    killCrawlingProcess: refused('kill-crawling-process'),
    saveCrawlingFiles: request('save-crawling-files'),
    updateBranchId: message('update-branch-id'),
    getBranchId: request('get-branch-id'),
    getAppVersions: request('get-app-versions'),
    consumeAppUpdateFlag: request('consume-app-update-flag'),
    updateCrawlersNow: request('update-crawlers-now'),
    checkLatestVersions: request('check-latest-versions'),
    generateUUID: refused('generate-uuid', 'UUID 생성 요청'),
    capturePopupWindow: request('capture-popup-window'),
    oxygenSubmitClaimList: refused('oxygen-claim-list', '산소발생기 청구위임내역등록 요청:'),
    oxygenSubmitClaim: refused('oxygen-claim', '산소발생기 청구등록 요청:'),
    diabetesSubmitClaimList: refused('diabetes-submit-claim-list', '당뇨소모성재료 청구위임내역등록 요청:'),
    diabetesSubmitClaim: refused('diabetes-submit-claim', '당뇨소모성재료 청구등록 요청'),
    assistanceSubmitClaim: refused('assistance-submit-claim', '보조기기 청구등록 요청'),
    checkForUpdates: logged('수동 업데이트 확인 요청', request('check-for-updates')),
    installUpdate: logged('업데이트 설치 요청', request('install-update')),
    onUpdateStatus: on('update-status', ['업데이트 상태 수신:', '업데이트 상태 리스너 제거']),
    onUpdateProgress: on('update-progress', ['업데이트 진행률 수신:', '업데이트 진행률 리스너 제거']),
    removeAllListeners: (channel) => {
      console.log(`모든 ${channel} 리스너 제거`)
      line.unsubscribeAll(channel)
    },
    onCrawlingLog: on('crawling-log'),
    onConsoleLog: on('console-log'),
    kakaoLogin: (authUrl, redirectUri) => line.request('kakao-login', [{ authUrl, redirectUri }]),
    kakaoOpenExternal: request('kakao-open-external'),
    onKakaoDeepLink: on('kakao-deeplink'),
    takePendingKakaoDeepLink: request('kakao-deeplink-ready'),
    onConfirmCard: (callback) => on('confirm-card:show')(() => callback()),
    pullConfirmCard: request('confirm-card:pull'),
    respondConfirmCard: request('confirm-card:respond'),
    minimizeWindow: message('minimize-window'),
    maximizeWindow: message('maximize-window'),
    closeWindow: message('close-window'),
    isWindowMaximized: request('is-window-maximized'),
    onWindowMaximizeChanged: on('window-maximize-changed'),
    protectSecrets: request('protect-secrets'),
    revealSecrets: request('reveal-secrets'),
  }
}
