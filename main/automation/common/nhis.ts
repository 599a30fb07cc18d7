/** Everything that the flows use on the insurer's pages. */
export { TIMEOUTS } from './until'
export { mainFrame, visibleAnywhere, isShown, waitForIdle, dumpFrameState } from './frames'
export {
  assertThere,
  press,
  click,
  fill,
  typeTab,
  fillIfChanged,
  selectByText,
  checkRadio,
  ensureChecked,
  tryClick,
  clickAnyOf,
} from './fields'
export { dismissAlertPopups, openPopup, popupFrame, putAside, readAlertText } from './popups'
export { attachFilesViaPopup } from './attachments'
export { createLogger, type FlowLog } from './flow-log'
export { messageOf } from './redact'
export { formatDate } from './task-fields'
