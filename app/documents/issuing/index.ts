export * from './amounts'
export * from './cancel-document'
export * from './document'
export * from './document-windows'
export * from './issue-document'
export { issuedDocuments, noteSurely, storedDocuments } from './records'
export {
  findDocument,
  isCancelled,
  listDocuments,
  listKeyOf,
  refuseInDemo,
  relayAccount,
  STATEMENT_KINDS,
  type Papers,
} from './relay'
