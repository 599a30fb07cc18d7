export { readSheet, readWorkbook } from './read-workbook'
export { default as WorkbookImport } from './WorkbookImport.vue'
export { saveTemplate } from './transfer'
