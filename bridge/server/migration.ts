import type { PaperClaim } from '../imports/paper-numbers'
import { bytes, list, maybe, some, takes } from './path'
import type { ImportResult } from './workbooks'

/** What became of the rows of a workbook that brings a firm's data in; which counts there are is for the server to say. */
export interface MigrationUploadResult extends ImportResult {
  /** Rows that were stored, where those that say what is there already are counted apart. */
  rowsSucceeded?: number
  rowsDuplicated?: number
  /** Clients without a number by which they could be found again. */
  rowsNoRegNum?: number
  /** Clients that came with other records. */
  recipientsInserted?: number
  recipientsExisting?: number
  recipientsSkipped?: number
  processedRows?: Record<string, unknown>[]
  /** Rows that were stored and are not in the list. */
  processedRowsTruncated?: number
  /** The columns in which stored rows are shown. */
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
/** What will become of the rows of a client workbook. */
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

/** What became of numbers of papers that were issued elsewhere. */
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
  /** The previous renter's order was returned by itself; else there is a reason. */
  autoReturned?: boolean
  returnSkippedReason?: string | null
}
/** What became of claims that the insurer knows; the scripts that save them say `totalSaved`, the server `saved`. */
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

/** A unit as the insurer lists it, with whatever else the scripts say of it. */
export interface NhisOxygenProduct {
  productName?: string
  productNumber?: string
  [field: string]: unknown
}

type Rows = Record<string, unknown>[]
const uploads = <Field extends string>() => takes<Record<Field, File>>('companykey', { sends: 'form' })
const result = { data: maybe<MigrationUploadResult>() }

/** A firm moves in: its own workbooks, those of other programs, and what the insurer knows. */
export const migrationPaths = {
  'GET /downloadOrderExcelTemplate': takes().gives(bytes()),
  'GET /downloadStockExcelTemplate': takes().gives(bytes()),
  'GET /downloadOxygenHistoryExcelTemplate': takes().gives(bytes()),
  'GET /downloadCashReceiptExcelTemplate': takes().gives(bytes()),
  'GET /downloadTaxInvoiceExcelTemplate': takes().gives(bytes()),

  'POST /uploadOrderExcel': uploads<'order'>().gives(result),
  'POST /uploadStockExcel': uploads<'stock'>().gives(result),
  'POST /migrateOxygenHistory': uploads<'oxygenHistory'>().gives(result),
  'POST /previewRecipientsMigration': takes<{ rows: Rows }>('companykey', { isLarge: true }).gives({
    data: {
      totalRows: some<number>(),
      newRows: list<RecipientsPreviewRow>(),
      updateRows: list<RecipientsPreviewRow>(),
      nameMismatchRows: maybe<RecipientsPreviewRow[]>(),
      nameOnlyRows: maybe<RecipientsPreviewRow[]>(),
      skipRows: list<RecipientsPreviewRow>(),
      invalidRows: list<RecipientsPreviewRow>(),
      noRegNumCount: maybe<number>(),
    },
  }),
  'POST /previewOxygenHistory': takes<{ rows: Rows }>('companykey', { isLarge: true }).gives({
    data: {
      matchedRows: list<OxygenHistoryPreviewRow>(),
      unmatchedRows: list<OxygenHistoryPreviewRow>(),
      invalidRows: list<OxygenHistoryPreviewRow>(),
    },
  }),

  /** Every oxygen claim of the company, the newest first. */
  'GET /getClaimOxygenDataList': takes('companykey').gives({ data: list<PaperClaim>() }),
  'POST /matchTaxInvoiceData': takes<{ taxInvoiceRows: object[] }>('companykey').gives({
    data: some<MigrationMatchResult>(),
  }),
  'POST /matchCashReceiptData': takes<{ cashReceiptRows: object[] }>('companykey').gives({
    data: some<MigrationMatchResult>(),
  }),

  'POST /saveOxygenMigrationData': takes<{
    actorName: string | null
    /** As the scripts have read them. */
    data: Rows
    monthInfo?: { year: string; month: number; isMonthInYear: true }
  }>('companykey').gives({ data: some<MigrationSaveStats>() }),
  'POST /bulkRegisterOxygen': takes<{ products: NhisOxygenProduct[] }>('companykey').gives({
    data: maybe<{ total?: number; inserted?: number; productInserted?: number; skipped?: number }>(),
  }),

  /** Puts the rows of another program's workbook under the headers of ours. */
  'POST /analyzeExcel': takes<{
    sourceExcelData: unknown[][]
    fullSourceData: unknown[][]
    category: string
    targetFields: readonly string[]
    fixedHeaders: readonly string[]
  }>().gives({ mappedData: maybe<Rows>(), warnings: maybe<ConversionWarning[]>() }),
  'POST /generateStyledExcel': takes<{
    mappedData: Rows
    category: string
    fixedHeaders: readonly string[]
  }>().gives({ base64Data: some<string>(), fileName: maybe<string>() }),
}
