import { ORDER_COLUMNS } from '@bridge/imports/columns'
import { orderFault } from '@bridge/imports/orders'
import type { SheetRecord } from '@/shell/imports'
import type { Line } from '../preview/groups'

/** The headers that an order workbook can have. */
export const ORDER_MIGRATION_HEADERS: readonly string[] = Object.keys(ORDER_COLUMNS)
export const ORDER_PREVIEW_COLUMNS: readonly string[] = [
  ...['주문일자', '고객명', '인정번호', '구분', '제품명', '품목명', '바코드', '배송방법', '배송상태'],
]

interface OrderMigrationPreview {
  /** Rows that become orders. */
  rowCount: number
  /** Orders of each kind, in the order in which they come. */
  typeCounts: Record<string, number>
  missingNameCount: number
  missingRegNumCount: number
  ignoredHeaders: string[]
}

/** What an order workbook will bring; null when there is nothing in it. */
export function buildOrderMigrationPreview(
  headers: readonly string[],
  records: readonly SheetRecord[],
): OrderMigrationPreview | null {
  if (!records.length) return null
  const orders = records.filter((record) => !orderFault(record))
  const typeCounts: Record<string, number> = {}
  for (const { 구분 } of orders) typeCounts[구분 || '구입'] = (typeCounts[구분 || '구입'] ?? 0) + 1
  return {
    rowCount: orders.length,
    typeCounts,
    missingNameCount: records.filter(({ 고객명 }) => !고객명).length,
    missingRegNumCount: orders.filter(({ 인정번호 }) => !인정번호?.replace(/[\s-]/g, '')).length,
    ignoredHeaders: headers.filter((header) => !ORDER_MIGRATION_HEADERS.includes(header)),
  }
}

export function orderPreviewLines(preview: OrderMigrationPreview): Line[] {
  const { rowCount, typeCounts, missingNameCount, missingRegNumCount, ignoredHeaders } = preview
  const kinds = Object.entries(typeCounts).map(([kind, count]) => `${kind} ${count}건`)
  const counted = kinds.length ? ` (${kinds.join(' · ')})` : ''
  const lines: (Line | false)[] = [
    { text: `**총 ${rowCount}건**이 새 주문서로 등록됩니다.${counted}` },
    missingNameCount > 0 && {
      text: `⛔ 고객명이 없는 ${missingNameCount}건은 이관되지 않습니다.`,
      tone: 'red',
    },
    ignoredHeaders.length > 0 && {
      text: `⚠ 인식되지 않아 무시되는 열: ${ignoredHeaders.join(', ')}`,
      tone: 'amber',
    },
    { text: '고객 목록에 없는 고객은 함께 등록됩니다. 이미 있는 고객의 정보는 바뀌지 않습니다.' },
    missingRegNumCount > 0 && {
      text: `⚠ 인정번호가 없는 ${missingRegNumCount}건은 주문서만 생기고 고객은 등록되지 않습니다.`,
      tone: 'amber',
    },
    { text: '같은 파일을 다시 올리면 중복 검사가 없어 주문서가 또 생깁니다.' },
  ]
  return lines.filter((line) => line !== false)
}
