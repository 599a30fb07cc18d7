import type { PaperClaim } from '../imports/paper-numbers'
import { accepts, bytes, list, optional, required } from './path'
import type { ImportResult } from './workbooks'

/** The result of importing a workbook with a company's data. The server decides which counts it returns. */
export interface MigrationUploadResult extends ImportResult {
  /** Stored rows, if duplicates are counted separately. */
  rowsSucceeded?: number
  rowsDuplicated?: number
  /** Clients without a number to identify them by. */
  rowsNoRegNum?: number
  /** Clients found in other records. */
  recipientsInserted?: number
  recipientsExisting?: number
  recipientsSkipped?: number
  processedRows?: Record<string, unknown>[]
  /** Number of stored rows that `processedRows` leaves out. */
  processedRowsTruncated?: number
  /** The columns for showing `processedRows`. */
  columns?: { label: string; key: string }[]
}

interface RecipientsPreviewRow {
  rowIndex: number
  name?: string
  number?: string
  phone1?: string
  address?: string
  customer_type?: string
  sub_type?: string
  reason?: string
}
/** A preview of importing a client workbook. */
export interface RecipientsMigrationPreview {
  totalRows: number
  newRows: RecipientsPreviewRow[]
  updateRows: RecipientsPreviewRow[]
  nameMismatchRows?: RecipientsPreviewRow[] | null
  nameOnlyRows?: RecipientsPreviewRow[] | null
  skipRows: RecipientsPreviewRow[]
  invalidRows: RecipientsPreviewRow[]
  noRegNumCount?: number | null
}

interface OxygenHistoryPreviewRow extends Partial<
  Record<
    | 'oxyNumber'
    | 'oxyName'
    | 'category'
    | 'historyType'
    | 'historyCategory'
    | 'customerName'
    | 'registDate'
    | 'scheduleStart'
    | 'scheduleEnd'
    | 'notes',
    string | null
  >
> {
  matchMethod?: string
  reason?: string
}

/** The result of matching the numbers of documents issued elsewhere. */
export interface MigrationMatchResult {
  total: number
  matched: number
  skipped: number
  notFound: number
  details?: {
    status: string
    name?: string | null
    registrationNumber?: string | null
    birth6?: string | null
    claimStatus?: string | null
    category?: string | null
    reason?: string | null
  }[]
}

/** A unit that went from one renter to another. */
export interface DeviceHandoverEntry {
  oxyNumber?: string | null
  fromName?: string | null
  fromOrderId?: number | string | null
  toName?: string | null
  /** The previous renter's order was returned automatically; otherwise `returnSkippedReason` is set. */
  autoReturned?: boolean
  returnSkippedReason?: string | null
}
/** The result of importing claims from the insurer. The scripts return `totalSaved`, the server `saved`. */
export interface MigrationSaveStats {
  totalSaved?: number
  totalErrors?: number
  saved?: number
  errors?: number
  deviceUpdated?: number
  deviceAssigned?: number
  deviceReassigned?: DeviceHandoverEntry[] | number
  autoReturned?: number
  pastRenterReturned?: number
  deviceOverlaps?: number
  deviceRefreshError?: string | null
  pastRenterReview?: DeviceHandoverEntry[]
}

export interface ConversionWarning {
  type: 'error' | 'warning' | 'info'
  message: string
}

/** A unit in the insurer's list, with further fields from the scripts. */
export interface NhisOxygenProduct {
  productName?: string
  productNumber?: string
  [field: string]: unknown
}

type Rows = Record<string, unknown>[]
const uploads = <Field extends string>() => accepts<Record<Field, File>>('companykey', { sends: 'form' })
const result = { data: optional<MigrationUploadResult>() }

/** Imports the data of a new company: its own workbooks, those of other programs, and the insurer's data. */
export const migrationPaths = {
  'GET /downloadOrderExcelTemplate': accepts().returns(bytes()),
  'GET /downloadStockExcelTemplate': accepts().returns(bytes()),
  'GET /downloadOxygenHistoryExcelTemplate': accepts().returns(bytes()),
  'GET /downloadCashReceiptExcelTemplate': accepts().returns(bytes()),
  'GET /downloadTaxInvoiceExcelTemplate': accepts().returns(bytes()),

  'POST /uploadOrderExcel': uploads<'order'>().returns(result),
  'POST /uploadStockExcel': uploads<'stock'>().returns(result),
  'POST /migrateOxygenHistory': uploads<'oxygenHistory'>().returns(result),
  'POST /previewRecipientsMigration': accepts<{ rows: Rows }>('companykey', { isLarge: true }).returns({
    data: {
      totalRows: required<number>(),
      newRows: list<RecipientsPreviewRow>(),
      updateRows: list<RecipientsPreviewRow>(),
      nameMismatchRows: optional<RecipientsPreviewRow[]>(),
      nameOnlyRows: optional<RecipientsPreviewRow[]>(),
      skipRows: list<RecipientsPreviewRow>(),
      invalidRows: list<RecipientsPreviewRow>(),
      noRegNumCount: optional<number>(),
    },
  }),
  'POST /previewOxygenHistory': accepts<{ rows: Rows }>('companykey', { isLarge: true }).returns({
    data: {
      matchedRows: list<OxygenHistoryPreviewRow>(),
      unmatchedRows: list<OxygenHistoryPreviewRow>(),
      invalidRows: list<OxygenHistoryPreviewRow>(),
    },
  }),

  /** All oxygen claims of the company, newest first. */
  'GET /getClaimOxygenDataList': accepts('companykey').returns({ data: list<PaperClaim>() }),
  'POST /matchTaxInvoiceData': accepts<{ taxInvoiceRows: object[] }>('companykey').returns({
    data: required<MigrationMatchResult>(),
  }),
  'POST /matchCashReceiptData': accepts<{ cashReceiptRows: object[] }>('companykey').returns({
    data: required<MigrationMatchResult>(),
  }),

  'POST /saveOxygenMigrationData': accepts<{
    actorName: string | null
    /** As read by the scripts. */
    data: Rows
    monthInfo?: { year: string; month: number; isMonthInYear: true }
  }>('companykey').returns({ data: required<MigrationSaveStats>() }),
  'POST /bulkRegisterOxygen': accepts<{ products: NhisOxygenProduct[] }>('companykey').returns({
    data: optional<{ total?: number; inserted?: number; productInserted?: number; skipped?: number }>(),
  }),

  /** Maps the rows of another program's workbook to this program's headers. */
  'POST /analyzeExcel': accepts<{
    sourceExcelData: unknown[][]
    fullSourceData: unknown[][]
    category: string
    targetFields: readonly string[]
    fixedHeaders: readonly string[]
  }>().returns({ mappedData: optional<Rows>(), warnings: optional<ConversionWarning[]>() }),
  'POST /generateStyledExcel': accepts<{
    mappedData: Rows
    category: string
    fixedHeaders: readonly string[]
  }>().returns({ base64Data: required<string>(), fileName: optional<string>() }),
}
