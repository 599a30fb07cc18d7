export { readSheet, underHeaders, type SheetRow } from './read-workbook'
export { default as WorkbookImport } from './WorkbookImport.vue'
export { saveTemplate, tellUploadFailure, type Template } from './transfer'
