import type { RetryPolicies } from './retry-policy'

/** Imports of a new company's data. Only the response contains the result for each row. */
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
