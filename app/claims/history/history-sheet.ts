import { amountOf } from '@bridge/imports/numbers'
import type { ClaimTab } from '@bridge/index'
import { $format, type ExportTable } from '@/core'
import { yearTotal, type MonthlyClaims } from './monthly'
import type { HistoryRow } from './history-row'
import type { ClaimHistory } from './useClaimHistory'

type Field = keyof HistoryRow | ((row: HistoryRow) => string)
type Line = [header: string, width: number, field: Field]

const period = (start: string, end: string): Line[] => [
  [start, 12, 'start'],
  [end, 12, 'end'],
]
const paid: Line[] = [
  ['지급금액', 13, 'amount'],
  ['지급취소/반송사유', 30, 'reason'],
  ['최종지급일', 12, 'paidOn'],
]

function linesOf(tab: ClaimTab, { hasBankLog, paymentOf }: ClaimHistory): Line[] {
  if (tab === 'claim-list') {
    return [
      ['처리상태', 12, 'status'],
      ['처리지사', 14, 'branch'],
      ['접수일자', 12, 'claimDate'],
      ['수진자주민번호', 16, 'number'],
      ['수진자명', 10, 'name'],
      ['요양비종류', 16, 'benefit'],
      ...period('위임동의 시작일', '위임동의 종료일'),
      ['보류(반려)사유', 28, 'reason'],
      ['금융기관', 12, 'bank'],
      ['계좌번호', 18, 'account'],
      ['예금주명', 10, 'holder'],
      ['연락처', 14, ({ phone }) => $format.phone(phone)],
    ]
  }
  if (tab === 'prosthetic') {
    return [
      ['접수일자', 12, 'claimDate'],
      ['보조기기품목', 20, 'item'],
      ['급여를받을사람', 12, 'name'],
      ['주민등록번호', 16, 'number'],
      ['지급금액', 13, 'amount'],
      ['처리상태', 12, 'status'],
      ['취소/반송사유', 30, 'reason'],
      ['관할지사', 14, 'branch'],
    ]
  }
  const deposit: Line[] = [
    ['지급상태', 9, (row) => paymentOf(row).state || '-'],
    ['거래일시', 16, (row) => paymentOf(row).deposit?.time.replaceAll('-', '.') ?? '-'],
    ['거래기록사항', 18, (row) => paymentOf(row).deposit?.remark || '-'],
  ]
  return [
    ...(tab === 'oxygen' && hasBankLog.value ? deposit : []),
    ['처리상태', 12, 'status'],
    ['접수일자', 12, 'claimDate'],
    ['수진자명', 10, 'name'],
    ['수진자주민번호', 16, 'number'],
    ...(tab === 'diabetes' ? ([['요양비종류', 16, 'benefit']] as Line[]) : []),
    ...period('사용시작일', '사용종료일'),
    ...paid,
  ]
}

/** The rows of all pages of a tab, filtered and sorted as on the screen. */
export function historySheet(name: string, tab: ClaimTab, history: ClaimHistory): ExportTable {
  const lines = linesOf(tab, history)
  const cell = (row: HistoryRow, field: Field) =>
    typeof field === 'function' ? field(row) : field === 'amount' ? amountOf(row.amount) : row[field]
  return {
    name,
    columns: lines.map(([header, width, field]) => ({
      header,
      width,
      isAmount: field === 'amount',
      wrap: width >= 20,
    })),
    rows: history.lists[tab].found.map((row) => lines.map(([, , field]) => cell(row, field))),
  }
}

/** One row per month and two columns per year; the last row has the totals. */
export function monthlySheet(name: string, data: MonthlyClaims): ExportTable {
  const years = [...data]
  const line = (label: string, sums: readonly { amount: number; count: number }[]) => [
    label,
    ...sums.flatMap(({ amount, count }) => [String(count), amount || null]),
  ]
  return {
    name,
    columns: [
      { header: '월', width: 8 },
      ...years.flatMap(([year]) => [
        { header: `${year}년 건수`, width: 11 },
        { header: `${year}년 금액`, width: 15, isAmount: true },
      ]),
    ],
    rows: [
      ...Array.from({ length: 12 }, (_, month) =>
        line(
          `${month + 1}월`,
          years.map(([, months]) => months[month]),
        ),
      ),
      line(
        '합계',
        years.map(([, months]) => yearTotal(months)),
      ),
    ],
  }
}
