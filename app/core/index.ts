/** The API for all screens. `layers`, `zoom`, `router` and `plugin` are for `shell`. */
export { resumableJob, type ResumableJob } from './resumable-job'
export { searchAddress } from './address-search'
export { $apiUrls, getEnvironmentConfig, getKakaoRedirectUri } from './api-urls'
export { $sendBranchId } from './branch-id'
export { copyText } from './clipboard'
export { deepCopy, isEmpty, stableStringify } from './content'
export { crawler } from './crawler'
export * from './date-text'
export { isOut, isRentedOut, renterOf, unitKind } from './device'
export * from './dialog'
export { editText, saveText, type StoredText } from './edit-text'
export { desktop, isDesktop, isProduction, pageSettings } from './environment'
export { confirmDiscard, withBusyDialog } from './dialog-flow'
export { $getErrorMessage, failureReason, failureTitle, isReported, showFailure } from './failure'
export { $format, formatBnum, formatPhoneNumber, minuteInKorea, timeOfServer, todayInKorea } from './format'
export { $globalState, companyKey, hasFeature, isCompany, isDemoAccount } from './global-state'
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
export * from './http/late-writes'
export { fingerprintOf, pendingWrites } from './http/pending-writes'
export { isOutcomeUnknown, isResponseLost } from './http/write'
export { readKept, useKeptText } from './kept-text'
export { abortPrevious, coalesce, latest } from './latest'
export {
  compareEdits,
  DELETED_ELSEWHERE,
  mergeEdits,
  resolveConflicts,
  saveCompared,
  type Conflict,
} from './merge-edits'
export { globalMessageSystem, type GlobalMessage, type MessageType, type NewMessage } from './message-centre'
export { percentOf, wonDigits } from './money'
export { goTo } from './navigation'
export {
  birthDateFromResidentNumber,
  compactResidentNumber,
  joinAddress,
  residentNumberOf,
  shortAddress,
} from './person'
export { $notify, $toast } from './notify'
export { afterPaint } from './after-paint'
export { retryTogether } from './recovery'
export { emitPageEvent, onPageEvents, type PageEvents } from './page-events'
export { onReactivated, usePageState } from './page-state'
export { createLimiter, fetchAllPages, forEachLimited } from './limiter'
export { requireCompany } from './require-company'
export { reportRun, runEach, type RunOutcome } from './run-report'
export { mayExport, saveFile } from './save-file'
export { makePdf, savePdf } from './save-pdf'
export { openScreen } from './screens'
export { consumeAppUpdateNotice, takeParkedAppUpdate, type AppUpdate } from './session/app-update'
export { isSessionNoticeOpen } from './session/expired'
export { secretStorage } from './session/secret-storage'
export { protectText, revealText } from './session/secrets'
export {
  clearSession,
  currentUser,
  enterCompany,
  mergeUser,
  session,
  startSession,
  storeSession,
  visitedCompany,
} from './session/session'
export { resetForLogin, signOut } from './session/sign-out'
export { issueTime, isTokenValid, storedToken } from './session/token'
export { companyKeyOf, isSuperadmin, type StoredUserInfo } from './session/user-record'
export { printTable, saveTablePdf, saveWorkbook, type ExportTable } from './table-export'
export { confirmLeave, mayClose, registerUnsaved, reloadPage, useUnsaved, type Unsaved } from './unsaved'
export { barcodeScannerDetector, endsScan } from './scanner'
export * from './status-labels'
