import {
  HISTORY_COLUMNS,
  INVOICE_HEADERS,
  ORDER_COLUMNS,
  RECEIPT_HEADERS,
  STOCK_COLUMNS,
} from '@bridge/imports/columns'
import { workbookReply, type Route } from '../engine'

/** Headers and one row of sample values of every import workbook. */
const templates: Record<string, { path: string; headers: string[]; sample: string[] }> = {
  주문서: {
    path: 'downloadOrderExcelTemplate',
    headers: Object.keys(ORDER_COLUMNS),
    sample:
      '2026-01-05,홍길동,,,04500,서울특별시 중구 보기로 1,101호,,,,홍보호,자녀,01000000000,,,,택배,배송완료,구입,,,,보기 품목,,,1,,,'.split(
        ',',
      ),
  },
  재고: {
    path: 'downloadStockExcelTemplate',
    headers: Object.keys(STOCK_COLUMNS),
    sample: '보조기기,이동,보기 휠체어,M-1,,,,검정,구입,350000,,210000,5,낱개,,보기산업,과세,가-1,2'.split(
      ',',
    ),
  },
  '산소발생기 이력': {
    path: 'downloadOxygenHistoryExcelTemplate',
    headers: Object.keys(HISTORY_COLUMNS),
    sample: 'OXY-0001,보기 산소발생기,가정용,대여,,홍길동,2026-01-05,,,'.split(','),
  },
  현금영수증: {
    path: 'downloadCashReceiptExcelTemplate',
    headers: RECEIPT_HEADERS,
    sample: '2026-01-05,000000000,900101,12000'.split(','),
  },
  세금계산서: {
    path: 'downloadTaxInvoiceExcelTemplate',
    headers: INVOICE_HEADERS,
    sample: '홍길동,900101-1000000,산소,일반,가정용,202601050000000000000000,2026-01-05,108000,'.split(','),
  },
}

export const templateRoutes: Route[] = Object.entries(templates).map(([name, { path, headers, sample }]) => ({
  on: `GET /${path}`,
  run: () => workbookReply(`${name} 이관 템플릿.xlsx`, { name, headers, rows: [sample] }),
  for: 'everybody',
}))
