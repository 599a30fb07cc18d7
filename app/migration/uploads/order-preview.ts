/*
 * Turns the rows of an order workbook into counts, and these into the lines of text above the
 * preview. The `fault` of a row decides where it counts: rows without one are orders, counted by
 * kind and checked for a number, while refused rows matter here only if their name is missing. The
 * remarks of the caller go between the computed lines.
 */
import type { ReadRow } from '@bridge/imports/read-rows'
import { ORDER_SHEET } from '@bridge/imports/columns'
import type { Line } from '../preview/groups'

type OrderRow = Pick<ReadRow<typeof ORDER_SHEET>, 'fields' | 'fault'>

export const ORDER_PREVIEW_COLUMNS = [
  'orderdate',
  'name',
  'number',
  'order_type',
  'product_name',
  'product_category',
  'product_bcode',
  'delivery_method',
  'delivery_status',
] as const

interface OrderMigrationPreview {
  /** Rows that become orders. */
  rowCount: number
  /** Number of orders by kind, in file order. */
  typeCounts: Record<string, number>
  missingNameCount: number
  missingRegNumCount: number
}

/** Counts what an order workbook will add. */
export function buildOrderMigrationPreview(rows: readonly OrderRow[]): OrderMigrationPreview {
  const orders = rows.filter(({ fault }) => !fault)
  const typeCounts: Record<string, number> = {}
  for (const { fields } of orders) {
    // A row that names no kind counts as a sale, under the same key as rows that say 구입.
    const kind = fields.order_type ?? '구입'
    typeCounts[kind] = (typeCounts[kind] ?? 0) + 1
  }
  return {
    rowCount: orders.length,
    typeCounts,
    missingNameCount: rows.filter(({ fault }) => fault === ORDER_SHEET.required.name).length,
    missingRegNumCount: orders.filter(({ fields }) => !fields.number).length,
  }
}

export function orderPreviewLines(preview: OrderMigrationPreview, remarks: readonly Line[]): Line[] {
  const { rowCount, typeCounts, missingNameCount, missingRegNumCount } = preview
  // One sale and one rental become ' (구입 1건 · 대여 1건)'. Without orders the parentheses are left
  // out.
  const kinds = Object.entries(typeCounts).map(([kind, count]) => `${kind} ${count}건`)
  const counted = kinds.length ? ` (${kinds.join(' · ')})` : ''
  const lines: (Line | false)[] = [
    { text: `**총 ${rowCount}건**이 새 주문서로 등록됩니다.${counted}` },
    missingNameCount > 0 && {
      text: `⛔ 고객명이 없는 ${missingNameCount}건은 이관되지 않습니다.`,
      tone: 'red',
    },
    ...remarks,
    { text: '고객 목록에 없는 고객은 함께 등록됩니다. 이미 있는 고객의 정보는 바뀌지 않습니다.' },
    missingRegNumCount > 0 && {
      text: `⚠ 인정번호가 없는 ${missingRegNumCount}건은 주문서만 생기고 고객은 등록되지 않습니다.`,
      tone: 'amber',
    },
    { text: '같은 파일을 다시 올리면 중복 검사가 없어 주문서가 또 생깁니다.' },
  ]
  // A warning whose count is 0 is `false` in the list and must go.
  return lines.filter((line) => line !== false)
}
