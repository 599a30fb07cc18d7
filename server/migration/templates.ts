/*
 * Offers a download route for each import sheet, which replies with a workbook of the sheet's
 * headers and one sample row.
 */
import { sampleCells, templateHeaders, type Sheet } from '@bridge/imports/read-rows'
import {
  HISTORY_SHEET,
  INVOICE_SHEET,
  ORDER_SHEET,
  RECEIPT_SHEET,
  STOCK_SHEET,
} from '@bridge/imports/columns'
import { workbookReply, type Route } from '../engine'

/**
 * The key names the worksheet and begins the file name; the path becomes the route's address.
 */
const templates: Record<string, [path: string, sheet: Sheet]> = {
  주문서: ['downloadOrderExcelTemplate', ORDER_SHEET],
  재고: ['downloadStockExcelTemplate', STOCK_SHEET],
  '산소발생기 이력': ['downloadOxygenHistoryExcelTemplate', HISTORY_SHEET],
  현금영수증: ['downloadCashReceiptExcelTemplate', RECEIPT_SHEET],
  세금계산서: ['downloadTaxInvoiceExcelTemplate', INVOICE_SHEET],
}

export const templateRoutes: Route[] = Object.entries(templates).map(([name, [path, sheet]]) => ({
  on: `GET /${path}`,
  run: () =>
    workbookReply(`${name} 이관 템플릿.xlsx`, {
      name,
      headers: templateHeaders(sheet),
      rows: [sampleCells(sheet)],
    }),
  for: 'everybody',
}))
