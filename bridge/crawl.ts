import type { ClaimOutcome } from './claims'
import type { CrawlClientInfo } from './crawl-client'
import type { CrawledClaimRecord, MonthlyNhisAmount } from './claim-history'

/** The value of `engine` that selects the program's own automation for a register lookup. */
export const BUILTIN_ENGINE = 'playwright'

/**
 * What runs a task: `claim` and `lookup` are flows of this program (switches can send them to the scripts), `scripts`
 * are the separately delivered crawler scripts. `category` names the script instance; `certificate` says whether the
 * scripts need the company's certificate.
 */
interface TaskRoute {
  engine: 'claim' | 'lookup' | 'scripts'
  category: CrawlCategory
  certificate: boolean
}
export type CrawlCategory = 'claim' | 'migration' | 'nhis-register' | 'auto-crawl'

const scripts = (category: CrawlCategory = 'claim'): TaskRoute => ({
  engine: 'scripts',
  category,
  certificate: true,
})

/** Every task that a page sends. */
export const CRAWL_TASK_TYPES = {
  'check-patient': scripts(),
  'oxygen-claim-list': scripts(),
  'oxygen-claim': scripts(),
  'diabetes-claim-list': scripts(),
  'diabetes-claim': { engine: 'claim', category: 'claim', certificate: true },
  'assistance-claim-list': scripts(),
  'assistance-claim': { engine: 'claim', category: 'claim', certificate: true },
  'handle-login': scripts(),
  'check-claim': scripts(),
  'assistance-check-claim': scripts(),
  'monthly-claim-amount': scripts(),
  're-claim-list': scripts(),
  're-oxygen-claim': scripts(),
  'download-oxygen-template': scripts('migration'),
  'download-diabetes-template': scripts(),
  'navigate-oxygen-list': { engine: 'scripts', category: 'claim', certificate: false },
  'nhis-diabetes-register': { engine: 'lookup', category: 'nhis-register', certificate: false },
  'nhis-model-register': { engine: 'lookup', category: 'claim', certificate: false },
  'nhis-notice-price-save': { engine: 'lookup', category: 'claim', certificate: false },
} as const satisfies Record<string, TaskRoute>
export type CrawlTaskType = keyof typeof CRAWL_TASK_TYPES

/** Item kinds of the insurer's register of diabetes consumables. */
export const DIABETES_ITEM_KINDS = [
  '혈당측정검사지',
  '채혈침',
  '인슐린주사기',
  '인슐린주사바늘',
  '인슐린펌프용 주사기',
  '인슐린펌프용 주사바늘',
  '연속혈당측정용 전극(센서)',
] as const
export type DiabetesItemKind = (typeof DIABETES_ITEM_KINDS)[number]

/** Item kinds of the insurer's register of assistive devices. */
export const ASSISTIVE_ITEM_KINDS = [
  '전동휠체어(가군)',
  '전동휠체어(나군)',
  '전동휠체어(다군)',
  '의료용 스쿠터',
  '몸통지지보행차',
  '자세보조용구(앉기형)',
  '자세보조용구(서기형)',
  '보청기',
  '이동식전동리프트',
  '욕창예방방석',
  '욕창예방매트리스',
  '수동휠체어(일반형)',
  '수동휠체어(유모차형)',
] as const
export type AssistiveItemKind = (typeof ASSISTIVE_ITEM_KINDS)[number]

/** Supplier shops whose catalogues the program supports. */
export const SHOPS = { haimedi: '하이메디', eroum: '이로움', kaha: '가하', medall: '늘푸른' } as const
export type ShopKey = keyof typeof SHOPS

/** An order line in a claim task. */
export interface CrawlProduct {
  id?: string | number
  name: string
  product_name: string
  quantity: number
  barcode: string
  price: number
}

/**
 * The input of an automation run. Dates are "YYYY-MM-DD" or "YYYYMMDD"; if a field has two names, every engine reads
 * both.
 */
export interface CrawlTask {
  type: CrawlTaskType | (string & {})
  /** Names the run and the folder of its attachments. */
  claimId?: string | number
  claim_id?: string | number
  certificateName?: string
  certificate_id?: string
  cert_password?: string
  certificate_pw?: string
  /** Company key for the log of the crawler scripts. */
  branchId?: string
  /** `BUILTIN_ENGINE` selects the program's own register lookup. */
  engine?: string
  client_info?: CrawlClientInfo
  rental_info?: {
    order_id?: string | number
    company_key?: string | number
    claim_data_id?: string | number
  }
  products?: CrawlProduct[]
  /** Paths returned by `saveCrawlingFiles`. */
  files?: string[]
  startDate?: string
  endDate?: string
  targetTab?: ClaimTab
  selectedItems?: string[]
  selectedMaker?: string
  apiUrl?: string
  companykey?: string | number
  /** Bearer token, for lookups that store their rows on the central server themselves. */
  token?: string
  [field: string]: unknown
}

/** The lists of the claim history. */
export type ClaimTab = 'claim-list' | 'oxygen' | 'diabetes' | 'prosthetic'

/** Rows that the portal announced for an item kind but that could not be read. */
export interface LookupShortfall {
  itemName: string
  got: number
  expected: number
  failedPages?: number[]
}

export interface CrawlResult {
  success: boolean
  error?: string
  message?: string
  /** False: the claim failed although the run itself ended well. */
  claimSuccess?: boolean
  claimError?: string
  /** The run has already moved the claim's stage on the central server. */
  statusUpdated?: boolean
  notification?: string
  isPatientNotRegistered?: boolean
  /** The certificate or its password was refused. Further attempts can lock the certificate. */
  isCertificateRefused?: boolean
  /** The user closed the automation window. */
  isBrowserClosed?: boolean
  isAlreadyOpen?: boolean
  requiresRestart?: boolean
  /** What the user must still do after a successful run. */
  notice?: string
  /** Set for every claim task. */
  outcome?: ClaimOutcome
  /** The last message of the insurer's portal. */
  portalSaid?: string
  /** The claim had been sent before, and the user chose not to send it again. */
  alreadySent?: boolean
  /** The run was stopped on request. */
  cancelled?: boolean
  /** The step that failed. */
  step?: string
  code?: string
  claimId?: string | number
  type?: string
  /** A record for claims and lookups, a list of rows for data migration. */
  data?: CrawlData | Record<string, unknown>[]
  products?: Record<string, unknown>[]
  missingTotal?: number
  shortfalls?: LookupShortfall[]
  [field: string]: unknown
}
export interface CrawlData {
  claimData?: CrawledClaimRecord[]
  claimData2?: CrawledClaimRecord[]
  monthlyAmounts?: MonthlyNhisAmount[]
  totalCount?: number
  totalAmount?: number
  prescriptionData?: Record<string, unknown> | null
  purchaseData?: Record<string, unknown> | null
  [field: string]: unknown
}

export interface CrawlProgress {
  /** Task type, or a step of one, such as "nhis-notice-price-match". */
  type: string
  status: 'progress' | 'complete' | 'extracted'
  message?: string
  data?: unknown
  current?: number
  total?: number
  currentCount?: number
  totalCount?: number
  milestone?: number
  totalRows?: number
  [field: string]: unknown
}

export interface RunningCrawl {
  id: string
  /** The task's `claimId` and order. */
  claimId: string | null
  orderId: string | null
  type: string | null
  targetTab: string | null
  startDate: string | null
  endDate: string | null
  startedAt: number
  /** The company to which the result belongs, whichever user is signed in when the run ends. */
  companyKey: string | null
}
/** `owned` is added by the bridge: this page started the run and handles its result itself. */
export type FinishedCrawl = RunningCrawl & { result: CrawlResult; owned?: boolean }

/** An attachment for a run; `data` is bytes or a list of byte values. */
export interface CrawlFile {
  name: string
  data: ArrayBuffer | Uint8Array | number[]
  size?: number
  type?: string
  documentType?: string
}
export interface SavedCrawlFile {
  name: string
  originalName: string
  path: string
  size: number
  type: string
  documentType: string
}

/** Starts the lookups that run in the background after a login. */
export interface AutoCrawlRequest {
  certificateName?: string
  cert_password?: string
  branchId?: string
  companyKey?: string | number
  token?: string
  companyFeatures?: string[]
}
export interface AutoCrawlStatus {
  status:
    | 'started'
    | 'check-claim-start'
    | 'diabetes-claim-done'
    | 'check-claim-done'
    | 'claim-list-start'
    | 'claim-list-done'
    | 'assistance-claim-start'
    | 'assistance-claim-done'
    | 'monthly-claim-start'
    | 'completed'
    | 'error'
  message: string
  success?: boolean
  error?: string
}

/** Signs in to the insurer's portal while the user is still preparing the claim. */
export interface PrewarmRequest {
  type: string
  certificateName: string
  cert_password: string
}

export interface StopAnswer {
  success: boolean
  message?: string
  category?: string
  error?: string
}

/** Whether script runs are in progress: of one category, or of all. */
export type CrawlingStatus =
  | { isRunning: boolean; hasProcess: boolean; category: string }
  | { instances: Record<string, { isRunning: boolean; hasProcess: boolean }>; anyRunning: boolean }

export type CrawlerUpdateResult =
  | { success: true; updated: false; currentVersion: string; latestVersion: string; missing: string[] }
  /** The new scripts take effect when the program starts again. */
  | { success: true; updated: true; currentVersion: string; latestVersion: string }
  | {
      success: false
      error: string
      kind?: 'permission' | 'auth' | 'notfound' | 'network' | 'unknown'
    }

interface VersionState {
  current: string
  latest: string
  upToDate: boolean
}
/** The running and the released versions; "" if unknown. */
export interface LatestVersions {
  program: VersionState
  crawler: VersionState
  error?: string
}
