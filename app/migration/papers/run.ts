/*
 * Takes a workbook of tax invoices or cash receipts from a migration card to the server.
 * takePapers frames both imports: it reads the file, runs the given work, sets the card's notice
 * and shows the result, and errors of the work end up in its catch. The work turns rows into
 * papers, places them against the claims, shows them grouped by fate and sends them only after the
 * user agrees. If it returns null, nothing was sent and the card's notice stays as it was.
 */
import { placeInvoices, placeReceipts, type Placement } from '@bridge/imports/paper-numbers'
import type { MigrationMatchResult } from '@bridge/server'
import { $dialog, $format, ask, isReported, isSilent, RefusedPayload, refusalOf, whileBusy } from '@/core'
import { readSheet, type SheetRow } from '@/shell/imports'
import { tones } from '@/shell/theme/tones'
import { MIGRATION_TEMPLATES } from '../cards'
import { mayStore } from '../preview/ask'
import { shown, textColumns, type PreviewColumn, type RowGroup } from '../preview/groups'
import { PATIENTLY } from '../uploads/previews'
import { hasReadableFile } from '../uploads/run'
import type { MigrationCard } from '../useCards'
import { joinInvoices, readInvoices, type TaxInvoiceMatchRow } from './invoices'
import PaperOutcome from './PaperOutcome.vue'
import { readReceipts, withSlots, type CashReceiptMatchRow } from './receipts'
import { OXYGEN_TAX_INVOICE_TARIFF } from './tariff'

const readClaims = async () => (await ask('GET /getClaimOxygenDataList', {}, PATIENTLY)).data

/** The frame of both imports: the file, the question, what was stored, and the card's notice. */
async function takePapers(
  card: MigrationCard,
  work: (rows: SheetRow[]) => Promise<MigrationMatchResult | null>,
): Promise<void> {
  // A card that is already processing returns before its file is checked.
  if (card.isProcessing || !(await hasReadableFile(card))) return
  const { label } = MIGRATION_TEMPLATES[card.type]
  card.isProcessing = true
  try {
    const rows = await readSheet(card.file!)
    // The await keeps the card processing until the alert is closed; without it, the finally block
    // would run at once.
    if (!rows.length) return await $dialog.alert('error', '오류', '엑셀 파일에 데이터가 없습니다.')
    const result = await work(rows)
    // Null means that the work has already told the user why it stopped, or that the user
    // declined.
    if (!result) return
    const { total, matched, skipped, notFound } = result
    // Success needs at least one stored number and none without a claim. With 5 matched, 3 skipped
    // and 0 not found it is a success; if all were skipped, it is a warning.
    const kind = matched && !notFound ? 'success' : 'warning'
    const message = `총 ${total}건 중 ${matched}건 매칭 저장, ${skipped}건 스킵, ${notFound}건 미발견`
    card.result = { type: kind, message }
    // Released before the result dialog opens, so the card does not count as processing while the
    // user reads it. The finally block covers the other ways out.
    card.isProcessing = false
    const title = `${label} 이관 완료`
    await $dialog.form(PaperOutcome, { result }, { kind, title, ok: '확인', cancel: '', width: '750px' })
  } catch (error) {
    const { message } = refusalOf(error)
    const known = typeof message === 'string' && message
    // The message taken from the refusal comes first, then that of a RefusedPayload, then a
    // general sentence. An empty message counts as none.
    const text =
      known || (error instanceof RefusedPayload && error.message) || `${label} 이관 중 오류가 발생했습니다.`
    console.error(`${label} 이관 실패:`, (error as Error).message)
    // Sent again, numbers that are stored are passed over: it may simply be repeated.
    card.result = { type: isSilent(error) ? 'warning' : 'error', message: text }
    // An error that was already reported gets no second dialog, but the card shows its text in
    // either case.
    if (!isReported(error)) await $dialog.alert('error', '이관 실패', text)
  } finally {
    card.isProcessing = false
  }
}

/**
 * Returns null so that callers can pass it straight on and takePapers stops without a notice.
 */
const nothingRead = async () => {
  await $dialog.alert('info', '알림', '엑셀 파일에서 추출된 데이터가 없습니다.')
  return null
}

/**
 * The request comes as a function, so it starts inside whileBusy and not before it.
 */
const store = (label: string, work: () => Promise<{ data: MigrationMatchResult }>) =>
  whileBusy(`${label} 매칭 중...`, '청구 이력과 매칭하여 저장 중입니다.', async () => (await work()).data)

/** Rows with what becomes of them. */
function sort<Row extends object>(rows: readonly Row[], placements: readonly Placement[]) {
  // Each row is paired with the placement at the same index, so both lists must keep their order
  // and length. The filter below relies on the same indexes.
  const judged = rows.map((row, at) => ({ ...row, ...factsOf(placements[at]) }))
  return (fate: Placement['fate']) => judged.filter((_, at) => placements[at].fate === fate)
}
/**
 * Without a claim, status and patient type become a dash. The name matters for receipts, whose
 * rows carry none of their own.
 */
const factsOf = ({ reason, claim }: Placement) => ({
  reason,
  claimStatus: claim?.status || '-',
  mismatchedPatientType: claim?.patient_type || '-',
  matchedName: claim?.name ?? '',
})

const badge = (
  key: string,
  label: string,
  table: typeof tones.formStage,
  value?: PreviewColumn['value'],
) => ({
  key,
  label,
  width: '104px',
  align: 'center' as const,
  value,
  // A dash stands for a missing value and gets no colour.
  tone: (word: string) => (word && word !== '-' ? table[word] : undefined),
})
const amount = (value: number) => (value ? $format.price(value) : '-')
const reason: PreviewColumn = { key: 'reason', label: '사유', format: shown, wrap: true }

// Tax invoices

const categoryOf = ({ category, supplyAmount }: TaxInvoiceMatchRow) =>
  category && ['가정용', '휴대용', '동시접수'].includes(category)
    ? category
    : OXYGEN_TAX_INVOICE_TARIFF.get(supplyAmount)?.category
const person = textColumns({ recipientName: ['성명', '80px'], registrationNumber: ['주민등록번호', '130px'] })
const type = textColumns({ subType: ['자격유형', '80px'] })
const stage = badge('claimStatus', '청구 상태', tones.formStage)
/**
 * The device is the one named in the row if it is among the three known words. Otherwise it
 * follows from the amount, so 108000 gives 가정용; an amount outside the tariff gives no device.
 */
const paper: PreviewColumn[] = [
  badge('category', '구분', tones.matchCategory, categoryOf),
  {
    key: 'supplyAmount',
    label: '공급가액',
    width: '140px',
    align: 'right',
    // A joined row shows its parts, such as '108,000 / 180,000', although supplyAmount holds the
    // sum of 288000. A single invoice has no such text, and its amount is formatted; zero becomes
    // a dash.
    value: (row) => row.supplyAmountDisplay ?? amount(row.supplyAmount),
  },
  {
    key: 'taxInvoiceDate',
    label: '작성일자',
    width: '180px',
    // Only a missing display text falls back to the date itself.
    value: (row) => shown(row.taxInvoiceDateDisplay ?? row.taxInvoiceDate),
  },
  {
    key: 'taxInvoiceNumber',
    label: '승인번호',
    value: (row) => shown(row.taxInvoiceNumberDisplay ?? row.taxInvoiceNumber),
  },
]

/**
 * The claims are needed twice: to join the home and portable invoices of a patient, and to place
 * the joined rows. Joining must come first, as placements refer to the joined rows by index.
 */
export const processTaxInvoiceUpload = (card: MigrationCard) =>
  takePapers(card, async (sheet) => {
    const read = readInvoices(sheet)
    // Checked before the claims are requested, so an empty reading costs no request.
    if (!read.length) return nothingRead()
    const claims = await readClaims()
    const rows = joinInvoices(read, claims)
    const placements = placeInvoices(rows, claims)
    // From here on, `of` hands out copies with the facts of their claims, for display only.
    const of = sort(rows, placements)
    const fresh = of('new')
    const groups: RowGroup[] = [
      { label: '새로 저장', tone: 'green', rows: fresh, columns: [...person, ...type, stage, ...paper] },
      {
        label: '이미 등록',
        tone: 'amber',
        note: '(스킵됩니다)',
        rows: of('known'),
        columns: [...person, ...type, stage, ...paper],
      },
      {
        label: '자격유형 불일치',
        tone: 'violet',
        note: '(스킵됩니다)',
        rows: of('mismatch'),
        columns: [
          ...person,
          ...textColumns({
            mismatchedPatientType: ['현재 자격유형', '100px'],
            subType: ['엑셀 자격유형', '100px'],
          }),
          stage,
          ...paper,
        ],
      },
      {
        label: '청구대기 이력 없음',
        tone: 'red',
        note: '(매칭 불가)',
        rows: of('none'),
        columns: [...person, ...type, ...paper, reason],
      },
    ]
    // The total counts rows after joining: a home and a portable invoice that became one row count
    // once.
    const isYes = await mayStore({
      title: '세금계산서 정보 확인',
      ok: fresh.length ? `${fresh.length}건 매칭 및 저장` : '매칭 및 저장',
      width: '1250px',
      tiles: [
        ...groups.map(({ label, rows, tone }) => ({
          label: label.replace('청구대기 ', ''),
          count: rows.length,
          tone,
        })),
        { label: '전체', count: rows.length, tone: 'slate' },
      ],
      groups,
      notes: [
        '**청구완료를 제외한** 청구 이력에서 **이름 + 주민등록번호 + 구분 + 자격유형**으로 매칭하여',
        '세금계산서 정보가 없는 청구 이력에만 저장합니다.',
        '가정용은 세금계산서①, 휴대용은 세금계산서②에 저장됩니다.',
        '동시접수는 승인번호가 1개인 경우 빈 슬롯 1개에 저장되며,',
        '가정용·휴대용이 별도 행으로 입력된 경우 세금계산서①②에 각각 저장됩니다.',
        '※ 자격유형(일반/차상위/기초/의료급여)이 일치하지 않으면 저장되지 않습니다.',
      ],
    })
    if (!isYes) return null
    // Taken from `rows` and not from `fresh`, so the request does not carry the reason, claim
    // status and other fields that sort adds for display.
    const taxInvoiceRows = rows.filter((_, at) => placements[at].fate === 'new')
    return store('세금계산서', () => ask('POST /matchTaxInvoiceData', { taxInvoiceRows }, PATIENTLY))
  })

// Cash receipts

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
    // Zero, which readReceipts also uses for a missing amount, is shown as a dash.
    value: (row: CashReceiptMatchRow) => amount(row.totalAmount),
  },
]

/**
 * Slots are given before placement, so each row already has its slotNumber when it is compared
 * with the claims.
 */
export const processCashReceiptUpload = (card: MigrationCard) =>
  takePapers(card, async (sheet) => {
    const read = readReceipts(sheet)
    // Null means unknown headers and gets its own message. Known headers without usable receipts
    // give an empty list, which is handled below.
    if (!read) {
      const text =
        '엑셀 헤더를 인식할 수 없습니다. 거래일시, 승인번호, 발급수단, 총거래금액 컬럼이 필요합니다.'
      await $dialog.alert('error', '오류', text)
      return null
    }
    const { receipts, notApproved } = read
    if (!receipts.length) return nothingRead()
    // Receipts beyond two a month are gone from here on. They appear in no group or tile, only as
    // a number in the notes.
    const { rows: cashReceiptRows, leftOut } = withSlots(receipts)
    const placements = placeReceipts(cashReceiptRows, await readClaims())
    const of = sort(cashReceiptRows, placements)
    const fresh = of('new')
    const groups: RowGroup[] = [
      { label: '새로 저장', tone: 'green', rows: fresh, columns: receiptColumns },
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
    // The total covers the rows with slots. Of five approved receipts with one left out it shows
    // 4, and the notes explain the difference. Either note about excluded receipts appears only if
    // its count is above zero.
    const isYes = await mayStore({
      title: '현금영수증 정보 확인',
      ok: fresh.length ? `${fresh.length}건 매칭 및 저장` : '매칭 및 저장',
      width: '1000px',
      tiles: [
        ...groups.map(({ label, rows, tone }) => ({
          label: label.replace('청구대기 ', ''),
          count: rows.length,
          tone,
        })),
        { label: '전체', count: cashReceiptRows.length, tone: 'slate' },
      ],
      groups,
      notes: [
        '**청구대기 상태의** 주문서에서 **발급수단(주민번호 앞6자리)**로 매칭하여',
        '현금영수증 정보가 없는 청구 이력에만 저장합니다.',
        ...(leftOut
          ? [`⚠ 같은 수진자의 한 달 영수증은 2건까지 저장됩니다. **${leftOut}건**은 제외되었습니다.`]
          : []),
        ...(notApproved ? [`승인 거래가 아닌 **${notApproved}건**(취소 등)은 제외되었습니다.`] : []),
      ],
    })
    if (!isYes) return null
    // All rows with slots are sent, whatever their group in the preview. The numbers shown
    // afterwards come from the server's answer.
    return store('현금영수증', () => ask('POST /matchCashReceiptData', { cashReceiptRows }, PATIENTLY))
  })
