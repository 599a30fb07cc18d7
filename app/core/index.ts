/** What most screens need. Import the rest from its own module, such as `@/core/text/days`. */
export { resumableJob, type ResumableJob } from './http/resumable-job'
export { searchAddress } from './address-search'
export { $apiUrls, getEnvironmentConfig, getKakaoRedirectUri } from './http/api-urls'
export { $sendBranchId } from './session/branch-id'
export { copyText } from './files/clipboard'
export { deepCopy, isEmpty, stableStringify } from './content'
export { crawler } from './crawler'
export * from './text/date-text'
export { isOut, isRentedOut, renterOf, unitKind } from './device'
export * from './dialogs/dialog'
export { editText, saveText, type StoredText } from './http/edit-text'
export { desktop, isDesktop, isProduction, pageSettings } from './environment'
export { confirmDiscard, withBusyDialog } from './dialogs/dialog-flow'
export { $getErrorMessage, failureReason, failureTitle, isReported, showFailure } from './dialogs/failure'
export {
  $format,
  formatBnum,
  formatPhoneNumber,
  minuteInKorea,
  timeOfServer,
  todayInKorea,
} from './text/format'
export {
  $globalState,
  companyKey,
  hasFeature,
  HEAD_OFFICE_COMPANY_KEY,
  isCompany,
  isDemoAccount,
  NO_CERTIFICATE,
} from './session/global-state'
export { ask, type AskOptions } from './http/ask'
export { $http } from './http/client'
export { overwrite, type EditRequest } from './http/edits'
export {
  CanceledError,
  HttpError,
  isCanceled,
  RefusedPayload,
  refusalOf,
  type HttpRequest,
  type HttpResponse,
} from './http/error'
export { assertReadable, fileToBase64 } from './http/form-data'
export { fingerprintOf, pendingWrites } from './http/pending-writes'
export { isOutcomeUnknown, isResponseLost } from './http/write'
export { readKept, useKeptText } from './page/kept-text'
export { abortPrevious, coalesce, latest } from './http/latest'
export {
  compareEdits,
  DELETED_ELSEWHERE,
  isAlike,
  listConflicts,
  mergeEdits,
  saveCompared,
  type Conflict,
} from './http/merge-edits'
export {
  globalMessageSystem,
  type GlobalMessage,
  type MessageType,
  type NewMessage,
} from './dialogs/message-centre'
export { percentOf, wonDigits } from './text/money'
export { goTo } from './page/navigation'
export { birthDateFromResidentNumber, compactResidentNumber, joinAddress, shortAddress } from './text/person'
export { $notify, $toast } from './dialogs/notify'
export { afterPaint } from './page/after-paint'
export { pause } from './pause'
export { retryTogether } from './http/recovery'
export { emitPageEvent, onPageEvents, type PageEvents } from './page/page-events'
export { onReactivated, usePageState } from './page/page-state'
export { createLimiter, fetchAllPages, forEachLimited } from './http/limiter'
export { requireCompany } from './session/require-company'
export { isAdministrator, mayManage } from './session/rights'
export { reportRun, runEach, type RunOutcome } from './dialogs/run-report'
export { downloadFile, mayExport, saveFile } from './files/save-file'
export { makePdf, savePdf } from './files/save-pdf'
export { openScreen } from './dialogs/screens'
export { consumeAppUpdateNotice, takeParkedAppUpdate, type AppUpdate } from './session/app-update'
export { isSessionNoticeOpen } from './session/expired'
export { secretStorage } from './session/secret-storage'
export { protectText, revealText } from './session/secrets'
export {
  clearSession,
  currentUser,
  enterCompany,
  isGuest,
  mergeUser,
  session,
  startSession,
  storeSession,
  visitedCompany,
} from './session/session'
export { resetForLogin, signOut } from './session/sign-out'
export { issueTime, isTokenValid, storedToken } from './session/token'
export { companyKeyOf, isSuperadmin, type StoredUserInfo } from './session/user-record'
export { printTable, saveTablePdf, saveWorkbook, type ExportTable } from './files/table-export'
export { confirmLeave, mayClose, registerUnsaved, reloadPage, useUnsaved, type Unsaved } from './page/unsaved'
export { takeScans, unlessScanned } from './page/scanner'
export * from './text/status-labels'
