/** Everything that the flows use on the insurer's pages. */
export { TIMEOUTS } from './until'
export { mainFrame, findVisible, isShown, waitForIdle, dumpFrameState } from './frames'
export {
  assertExists,
  press,
  click,
  fill,
  fillAndLeave,
  fillIfChanged,
  selectByText,
  checkRadio,
  ensureChecked,
  tryClick,
  clickAnyOf,
} from './fields'
export { dismissAlertPopups, findOpenPopup, hidePopup, readAlertText, waitForPopup } from './popups'
export { attachFilesViaPopup } from './attachments'
export { createLogger, type FlowLog } from './flow-log'
export { messageOf } from './redact'
export { formatDate } from './task-fields'
