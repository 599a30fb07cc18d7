export { digitsOf } from '@bridge/imports/numbers'
export * from './call'
export * from './dates'
export { BufferedRecords } from './buffered-records'
export { type Upload } from './files'
export { inCamelCase, inSnakeCase, without } from './names'
export type { AnswerForm } from './answer-forms'
export type { NextResponse } from './next-response'
export { runAction, serialize, writableFields } from './operations'
export type { Route } from './route'
export { hashPassword, passwordFingerprint, SESSION_SECONDS, verifyPassword, type Claims } from './secrets'
export { isAdministrator, isOperator, serve, type RunningServer, type ServeOptions } from './server'
export type { Records, Row, Table, Tables, Where } from './store'
export {
  differing,
  firstRows,
  importRows,
  readUpload,
  readWorkbook,
  repeats,
  workbookReply,
  writeWorkbook,
} from './workbook'
