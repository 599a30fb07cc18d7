export { headerRow, type SheetContent, type SheetRecord, type SheetRow } from '@bridge/imports/sheet'
export { readRows, readSheet, remarksOn } from './read-workbook'
export { default as WorkbookImport } from './WorkbookImport.vue'
export { saveTemplate } from './transfer'
