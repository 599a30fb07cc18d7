/** The word with which a page asks for the program's own automation in a register look-up. */
export const BUILTIN_ENGINE = 'playwright'

/** What a page hands over to start an automation run. Further fields depend on `type`. */
export interface CrawlTask {
  type: string
  claimId?: string | number
  certificateName?: string
  cert_password?: string
  [field: string]: unknown
}
export interface CrawlResult {
  success: boolean
  error?: string
  message?: string
  [field: string]: unknown
}
export interface CrawlProgress {
  type: string
  status: 'progress' | 'complete' | 'extracted'
  message?: string
  data?: unknown
  [field: string]: unknown
}
export interface RunningCrawl {
  id: string
  type: string | null
  targetTab: string | null
  startDate: string | null
  endDate: string | null
  startedAt: number
}
export type FinishedCrawl = RunningCrawl & { result: CrawlResult; owned?: boolean }
export interface SavedCrawlFile {
  name: string
  originalName: string
  path: string
  size: number
  type: string
  documentType: string
}
export interface AutoCrawlRequest {
  [field: string]: unknown
}
export interface AutoCrawlStatus {
  [field: string]: unknown
}
