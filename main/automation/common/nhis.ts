/** Everything that the flows use on the insurer's pages. */
export { TIMEOUTS } from './until'
export {
  MAIN_FRAME,
  mainFrame,
  popupFrame,
  frameByName,
  visibleAnywhere,
  isShown,
  isPageBusy,
  waitForIdle,
  dumpFrameState,
  type Scope,
} from './frames'
export {
  press,
  click,
  fill,
  type,
  typeTab,
  fillIfChanged,
  pickOptionIndex,
  selectByText,
  checkRadio,
  ensureChecked,
  clickSturdily,
  tryClick,
  clickAnyOf,
} from './fields'
export { CALM } from './activity'
export {
  ALERT_BUTTONS,
  answerPopup,
  clickPopupButton,
  confirmYesPopup,
  confirmAlertPopup,
  confirmMessageBox,
  dismissAlertPopups,
  popupIfOpened,
  putAside,
  readAlertText,
} from './popups'
export { attachFilesViaPopup } from './attachments'
export { armDialogHandler } from './browser'
export { friendlyError, isClosedBrowser, ClaimProcessError } from './errors'
export { createLogger, type FlowLog } from './flow-log'
export { keepSecret, redact, messageOf } from './redact'
export { toYmd, formatDate, splitResidentNo } from './task-fields'
