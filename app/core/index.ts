/** What every screen imports. `layers`, `zoom`, `router` and `plugin` are for those who build the frame. */
export { act, type Act } from './act'
export { searchAddress } from './address-search'
export { $apiUrls, getEnvironmentConfig, getKakaoRedirectUri } from './api-urls'
export { $sendBranchId } from './branch-id'
export { copyText } from './clipboard'
export { contentOf, copyOf, isEmpty } from './content'
export { crawler } from './crawler'
export * from './date-text'
export { isOut, isRentedOut, renterOf, unitKind } from './device'
export * from './dialog'
export { desktop, isDesktop, isProduction, pageSettings } from './environment'
export { mayDiscard, whileBusy } from './dialog-flow'
export { $getErrorMessage, failureReason, failureTitle, isReported, tellFailure } from './failure'
export { $format, formatBnum, formatPhoneNumber, minuteInKorea, todayInKorea } from './format'
export { $globalState, companyKey, hasFeature, isCompany, isDemoAccount } from './global-state'
export { ask, type AskOptions } from './http/ask'
export { $http } from './http/client'
export {
  HttpError,
  isCanceled,
  RefusedPayload,
  refusalOf,
  type HttpRequest,
  type HttpResponse,
} from './http/error'
export { fileToBase64, refuseGone } from './http/form-data'
export { markOf, unanswered } from './http/unanswered'
export { isSilent, mayBeCarriedOut, storeCompared } from './http/write'
export { inOneGo, latest, onlyNewest } from './latest'
export { compareAndAsk, mergeEdits, type Clash } from './merge-edits'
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
export { painted } from './painted'
export { recovering } from './recovery'
export { onPageEvents, tellPage, type PageEvents } from './page-events'
export { onReturn, usePageState } from './page-state'
export { everyPage, queue, workOnAll } from './queue'
export { requireCompany } from './require-company'
export { reportRun, runEach, type RunOutcome } from './run-report'
export { mayExport, saveFile } from './save-file'
export { makePdf, savePdf } from './save-pdf'
export { openScreen } from './screens'
export { consumeAppUpdateNotice, takeParkedAppUpdate, type AppUpdate } from './session/app-update'
export { isSessionNoticeOpen } from './session/expired'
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
export { mayClose, mayLeave, registerUnsaved, reloadPage, useUnsaved, type Unsaved } from './unsaved'
export { barcodeScannerDetector } from './scanner'
export * from './status-labels'
