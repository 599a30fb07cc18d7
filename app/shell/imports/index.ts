export { headerRow, underHeaders, type SheetRecord, type SheetRow } from '@bridge/imports/sheet'
export { readSheet } from './read-workbook'
export { default as WorkbookImport } from './WorkbookImport.vue'
export { saveTemplate } from './transfer'
