/*
 * Shows what would become of the invoices in a workbook and stores the new ones after a
 * confirmation. The rows are read, joined where two belong to one claim, and placed against the
 * claims; their fate sorts them into the groups of the preview. importPapers supplies the sheet
 * and reports the outcome or an error.
 */
import { placeInvoices } from '@bridge/imports/paper-numbers'
import { ask } from '@/core'
import { tones } from '@/shell/theme/tones'
import { LONG_REQUEST } from '../long-request'
import { shown, textColumns, type PreviewColumn, type RowGroup } from '../preview/groups'
import type { MigrationCard } from '../useCards'
import { joinInvoices, readInvoices } from './invoices'
import { amount, badge, confirmPapers, reason, sortRows } from './preview'
import { importPapers, nothingRead, readClaims, store } from './import-papers'

/**
 * Person and type are separate because the group of mismatches replaces the single type column
 * with two, one for the claim and one for the workbook.
 */
const person = textColumns({ recipientName: ['성명', '80px'], registrationNumber: ['주민등록번호', '130px'] })
const type = textColumns({ subType: ['자격유형', '80px'] })
const stage = badge('claimStatus', '청구 상태', tones.formStage)
const paper: PreviewColumn[] = [
  badge('category', '구분', tones.matchCategory),
  {
    key: 'supplyAmount',
    label: '공급가액',
    width: '140px',
    align: 'right',
    // A joined row brings a ready text with both amounts, such as "108,000 / 180,000". Other rows
    // format their single amount.
    value: (row) => row.supplyAmountDisplay ?? amount(row.supplyAmount),
  },
  {
    key: 'taxInvoiceDate',
    label: '작성일자',
    width: '180px',
    value: (row) => shown(row.taxInvoiceDateDisplay ?? row.taxInvoiceDate),
  },
  {
    key: 'taxInvoiceNumber',
    label: '승인번호',
    value: (row) => shown(row.taxInvoiceNumberDisplay ?? row.taxInvoiceNumber),
  },
]

export const processTaxInvoiceUpload = (card: MigrationCard) =>
  importPapers(card, async (sheet) => {
    const { rows: read, notes } = readInvoices(sheet)
    if (!read.length) return nothingRead()
    const claims = await readClaims()
    // Joining needs the claims, as two invoices share a row only if an open claim covers both
    // devices. It has to come before the placement, which works on the joined rows.
    const rows = joinInvoices(read, claims)
    const placements = placeInvoices(rows, claims)
    const of = sortRows(rows, placements)
    const groups: RowGroup[] = [
      { label: '새로 저장', tone: 'green', rows: of('new'), columns: [...person, ...type, stage, ...paper] },
      {
        label: '이미 등록',
        tone: 'amber',
        note: '(스킵됩니다)',
        rows: of('known'),
        columns: [...person, ...type, stage, ...paper, reason],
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
    const isYes = await confirmPapers(groups, {
      title: '세금계산서 정보 확인',
      width: '1250px',
      notes: [
        ...notes,
        '**청구완료를 제외한** 청구 이력에서 **이름 + 주민등록번호 + 구분 + 자격유형**으로 매칭하여',
        '세금계산서 정보가 없는 청구 이력에만 저장합니다.',
        '가정용은 세금계산서①, 휴대용은 세금계산서②에 저장됩니다.',
        '동시접수는 승인번호가 1개인 경우 빈 슬롯 1개에 저장되며,',
        '가정용·휴대용이 별도 행으로 입력된 경우 세금계산서①②에 각각 저장됩니다.',
        '※ 자격유형(일반/차상위/기초/의료급여)이 일치하지 않으면 저장되지 않습니다.',
      ],
    })
    // Null tells importPapers that there is no result to show.
    if (!isYes) return null
    // An entry of placements belongs to the row at the same index, so rows must not be sorted or
    // filtered before this line.
    const taxInvoiceRows = rows.filter((_, at) => placements[at].fate === 'new')
    return store('세금계산서', () => ask('POST /matchTaxInvoiceData', { taxInvoiceRows }, LONG_REQUEST))
  })
