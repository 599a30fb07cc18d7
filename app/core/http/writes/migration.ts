import type { Writes } from './line'

/** What a firm brings with it. The replies tell what became of each row: nobody could say it after a lost answer. */
export const migrationWrites = {
  'POST /previewRecipientsMigration': 'reads',
  'POST /previewOxygenHistory': 'reads',
  'POST /analyzeExcel': 'reads',
  'POST /generateStyledExcel': 'reads',

  'POST /uploadOrderExcel': 'tell',
  'POST /uploadStockExcel': 'tell',
  'POST /migrateOxygenHistory': 'tell',
  'POST /matchTaxInvoiceData': 'tell',
  'POST /matchCashReceiptData': 'tell',
  'POST /saveOxygenMigrationData': 'tell',
  'POST /bulkRegisterOxygen': 'tell',
} satisfies Writes
