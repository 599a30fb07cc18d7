import type { RetryPolicies } from './retry-policy'

/** What a firm brings with it. The replies tell what became of each row: nobody could say it after a lost answer. */
export const migrationWrites = {
  'POST /previewRecipientsMigration': 'read',
  'POST /previewOxygenHistory': 'read',
  'POST /analyzeExcel': 'read',
  'POST /generateStyledExcel': 'read',

  'POST /uploadOrderExcel': 'manual',
  'POST /uploadStockExcel': 'manual',
  'POST /migrateOxygenHistory': 'manual',
  'POST /matchTaxInvoiceData': 'manual',
  'POST /matchCashReceiptData': 'manual',
  'POST /saveOxygenMigrationData': 'manual',
  'POST /bulkRegisterOxygen': 'manual',
} satisfies RetryPolicies
