/*
 * Holds what the migration page needs to know about each kind of workbook: wording, icon, colours,
 * readable extensions and the request for its template. The list of kinds yields the `CardType`
 * union, and the table is a `Record` over that union, so list and table cannot drift apart
 * unnoticed. Loading the module sends nothing, as each request is wrapped in a function.
 */
import { ask } from '@/core'
import { themeTokens } from '@/shell/theme/tokens'
import type { IconName } from '@/shell/ui'

/**
 * `as const` keeps the literal names; without it `CardType` would be just `string`. A kind added
 * here stops the table below from compiling until it has an entry.
 */
export const CARD_TYPES = [
  'order',
  'stock',
  'recipients',
  'oxygenHistory',
  'cashReceipt',
  'taxInvoice',
] as const
/** The kinds of workbooks. */
export type CardType = (typeof CARD_TYPES)[number]

/**
 * The names of the tones need not match the kinds: `oxygenHistory` takes the tone `company`.
 */
const tones = themeTokens.migrationTone

interface CardFacts {
  /** Used in titles. */
  label: string
  icon: IconName
  /** Shared by the template card and the upload card. */
  tone: { solid: string; soft: string }
  /** Shown on the template card. */
  tip: string
  line: string
  /** Extensions that the import reads. The chooser also offers others, which are refused with a message. */
  reads: readonly string[]
  /**
   * The type makes each caller set a timeout and pass `silent: true`. The entries hand both on to
   * `ask` unchanged.
   */
  readTemplate: (request: { silent: true; timeout: number }) => Promise<Blob>
}

/**
 * Extensions are in lower case without a dot, so a file's ending must be brought into that form
 * before it is compared. CSV is read for stock alone, and the old xls format for cash receipts and
 * tax invoices alone.
 */
export const MIGRATION_TEMPLATES: Readonly<Record<CardType, CardFacts>> = {
  order: {
    label: '주문서',
    icon: 'clipboard',
    tone: tones.order,
    tip: '올릴 때마다 새 주문서가 생깁니다. (같은 파일을 두 번 올리지 마세요)',
    line: '기존 주문서 데이터를 이관합니다',
    reads: ['xlsx'],
    readTemplate: (request) => ask('GET /downloadOrderExcelTemplate', {}, request),
  },
  stock: {
    label: '재고',
    icon: 'box',
    tone: tones.stock,
    tip: '수량은 기존 재고에 더해집니다. 가격·수량 칸에는 숫자만 쓰세요.',
    line: '기존 재고 데이터를 이관합니다',
    reads: ['xlsx', 'csv'],
    readTemplate: (request) => ask('GET /downloadStockExcelTemplate', {}, request),
  },
  recipients: {
    label: '고객',
    icon: 'group',
    tone: tones.recipients,
    tip: '인정번호를 꼭 채우세요 — 없으면 같은 이름끼리 한 명으로 합쳐집니다.',
    line: '기존 고객 데이터를 이관합니다',
    reads: ['xlsx'],
    // The endpoint calls these people beneficiaries, so searching for `recipients` does not find
    // it.
    readTemplate: (request) => ask('GET /downloadBeneficiaryExcelTemplate', {}, request),
  },
  oxygenHistory: {
    label: '산소발생기 이력',
    icon: 'cylinder',
    tone: tones.company,
    tip: '제품관리번호를 등록된 산소발생기와 똑같이 적으세요.',
    line: '산소발생기 이력 데이터를 이관합니다',
    reads: ['xlsx'],
    readTemplate: (request) => ask('GET /downloadOxygenHistoryExcelTemplate', {}, request),
  },
  cashReceipt: {
    label: '현금영수증',
    icon: 'money',
    tone: tones.cashReceipt,
    tip: '발급수단의 생년월일 6자리로 청구 이력을 찾습니다.',
    line: '청구 이력을 기반으로 현금영수증 데이터를 이관합니다',
    reads: ['xlsx', 'xls'],
    readTemplate: (request) => ask('GET /downloadCashReceiptExcelTemplate', {}, request),
  },
  taxInvoice: {
    label: '세금계산서',
    icon: 'receipt',
    tone: tones.taxInvoice,
    tip: '자격유형이 청구 이력과 같아야 저장됩니다. (청구완료 건 제외)',
    line: '청구 이력을 기반으로 세금계산서 데이터를 이관합니다',
    reads: ['xlsx', 'xls'],
    readTemplate: (request) => ask('GET /downloadTaxInvoiceExcelTemplate', {}, request),
  },
}
