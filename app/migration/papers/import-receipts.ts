/*
 * Shows what would become of the cash receipts in a workbook and sends them after a confirmation.
 * The receipts are read, given slots and placed against the claims, which sorts them into new,
 * known and unmatched. importPapers supplies the sheet and reports the outcome or an error.
 */
import { placeReceipts } from '@bridge/imports/paper-numbers'
import { $dialog, ask } from '@/core'
import { tones } from '@/shell/theme/tones'
import { LONG_REQUEST } from '../long-request'
import { textColumns, type PreviewColumn, type RowGroup } from '../preview/groups'
import type { MigrationCard } from '../useCards'
import { amount, badge, confirmPapers, reason, sortRows } from './preview'
import { readReceipts, withSlots, type CashReceiptMatchRow } from './receipts'
import { importPapers, nothingRead, readClaims, store } from './import-papers'

const receiptColumns: PreviewColumn[] = [
  ...textColumns({
    matchedName: ['성함', '90px'],
    transactionDate: ['거래일시', '110px'],
    approvalNumber: ['승인번호', '130px'],
    issuanceMethod: '발급수단(주민등록번호)',
  }),
  badge('category', '구분', tones.matchCategory),
  {
    key: 'totalAmount',
    label: '총거래금액',
    width: '110px',
    align: 'right',
    value: (row: CashReceiptMatchRow) => amount(row.totalAmount),
  },
]

export const processCashReceiptUpload = (card: MigrationCard) =>
  importPapers(card, async (sheet) => {
    const read = readReceipts(sheet)
    // Unknown headers get this error. A sheet with known headers but no usable receipt gets the
    // milder notice of nothingRead.
    if (!read) {
      const text =
        '엑셀 헤더를 인식할 수 없습니다. 거래일시, 승인번호, 발급수단, 총거래금액 컬럼이 필요합니다.'
      await $dialog.alert('error', '오류', text)
      return null
    }
    const { receipts, notApproved, notes } = read
    if (!receipts.length) return nothingRead()
    // A patient's month takes two receipts at most. Those beyond are counted in leftOut and appear
    // only as a note in the preview.
    const { rows: cashReceiptRows, leftOut } = withSlots(receipts)
    const placements = placeReceipts(cashReceiptRows, await readClaims())
    const of = sortRows(cashReceiptRows, placements)
    const groups: RowGroup[] = [
      { label: '새로 저장', tone: 'green', rows: of('new'), columns: receiptColumns },
      {
        label: '이미 등록',
        tone: 'amber',
        note: '(스킵됩니다)',
        rows: of('known'),
        columns: receiptColumns,
      },
      {
        label: '청구대기 이력 없음',
        tone: 'red',
        note: '(매칭 불가)',
        rows: of('none'),
        columns: [...receiptColumns, reason],
      },
    ]
    const isYes = await confirmPapers(groups, {
      title: '현금영수증 정보 확인',
      width: '1000px',
      notes: [
        ...notes,
        '**청구대기 상태의** 주문서에서 **발급수단(주민번호 앞6자리)**로 매칭하여',
        '현금영수증 정보가 없는 청구 이력에만 저장합니다.',
        ...(leftOut
          ? [`⚠ 같은 수진자의 한 달 영수증은 2건까지 저장됩니다. **${leftOut}건**은 제외되었습니다.`]
          : []),
        ...(notApproved ? [`승인 거래가 아닌 **${notApproved}건**(취소 등)은 제외되었습니다.`] : []),
      ],
    })
    if (!isYes) return null
    // The whole list is sent, not just the new rows as with invoices, so the counts of the result
    // cover skipped and unmatched receipts too. A single receipt that fits two patients ends as 1
    // in total and 0 matched.
    return store('현금영수증', () => ask('POST /matchCashReceiptData', { cashReceiptRows }, LONG_REQUEST))
  })
