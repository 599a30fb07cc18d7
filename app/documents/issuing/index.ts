export * from './amounts'
export * from './cancel-document'
export * from './document'
export * from './document-windows'
export * from './elsewhere'
export * from './issue-document'
export * from './keys'
export { issuedDocuments, noteSurely, storedDocuments } from './records'
export {
  findDocument,
  isCancelled,
  listDocuments,
  listKeyOf,
  relayAccount,
  STATEMENT_KINDS,
  type Papers,
} from './relay'
