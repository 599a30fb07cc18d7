/*
 * Reads an order or client workbook, shows what its import would do and tells whether the user
 * agreed. Both previews read through `readFileOf`, which reports its own errors, so a null from it
 * just ends the preview with false. Orders are sorted into groups right here by their `fault`.
 * Clients without a fault go to the server, whose reply is merged with the rows refused here. Both
 * ways end in `confirmImport`.
 */
import { ORDER_SHEET } from '@bridge/imports/columns'
import type { RecipientsMigrationPreview } from '@bridge/server'
import { $dialog, ask, RefusedPayload, showFailure, withBusyDialog } from '@/core'
import { readWorkbook } from '@/shell/imports'
import { LONG_REQUEST } from '../long-request'
import { confirmImport, type Question } from '../preview/ask'
import { HEADER_WIDTHS, shown, textColumns, type Line, type PreviewColumn } from '../preview/groups'
import { buildOrderMigrationPreview, ORDER_PREVIEW_COLUMNS, orderPreviewLines } from './order-preview'

const EMPTY = '엑셀 파일에 데이터가 없습니다.'
const UNREADABLE = '엑셀 파일을 읽을 수 없습니다.'

/** Reads the rows of a file, and the remarks on it as lines of a preview. Shows an error and returns null if there are none. */
export async function readFileOf<Name extends Parameters<typeof readWorkbook>[1]>(sheet: Name, file: File) {
  try {
    const read = await readWorkbook(file, sheet)
    const lines = read.remarks.map((text): Line => ({ text: `⚠ ${text}`, tone: 'amber' }))
    // An empty sheet is no exception: it skips this return, gets its own message and ends at the
    // null below.
    if (read.rows.length) return { ...read, lines }
    await $dialog.alert('error', '오류', EMPTY)
  } catch (error) {
    console.error('엑셀 읽기 실패:', (error as Error).message)
    // Only a `RefusedPayload` has its message shown to the user. For other errors the details go
    // to the console and the dialog stays general.
    await $dialog.alert('error', '오류', error instanceof RefusedPayload ? error.message : UNREADABLE)
  }
  return null
}

/** Shows a preview. False if the user cancels. */
export type PreviewFile = (file: File) => Promise<boolean>

export const analyse = <Result>(what: string, work: () => Promise<Result>) =>
  withBusyDialog('파일 분석 중...', `${what} 데이터를 분석하고 있습니다.`, work)

/** The row number in the sheet. */
const rowNumber: PreviewColumn = { key: 'rowIndex', label: '행', width: '56px', align: 'right' }

/** Refused orders show only these columns and the reason. */
const OF_REFUSED = ['rowIndex', 'orderdate', 'name', 'number']

export const previewOrderMigration: PreviewFile = async (file) => {
  // Only the reading runs under the busy dialog, and the question follows once that work is done.
  const read = await analyse('주문서', () => readFileOf('ORDER_SHEET', file))
  if (!read) return false
  const { rows, headers } = read
  // Leaves out columns that are empty in the whole file. `headers` leads from a field name to the
  // key of its cell. Inside this function the name hides the imported `shown`.
  const shown = ORDER_PREVIEW_COLUMNS.filter((name) => rows.some(({ cells }) => cells[headers[name] ?? '']))
  const columns: PreviewColumn[] = [
    rowNumber,
    ...shown.map((name) => {
      const [label] = ORDER_SHEET.fields[name].headers
      // Prefers the value that was read and falls back to the raw cell, so that a refused row can
      // still show what was typed where no value came out.
      const value = ({ fields, cells }: (typeof rows)[number]) => fields[name] ?? cells[headers[name]!]
      return {
        key: name,
        label,
        width: HEADER_WIDTHS[label],
        least: 110,
        blur: true,
        value,
        wrap: name === 'number',
      }
    }),
  ]
  // The groups split on the same `fault` as the counts in the lines, so the size of the first
  // group equals the announced number of new orders.
  return confirmImport({
    title: '주문서 이관 미리보기',
    ok: '이대로 이관 실행',
    width: '1000px',
    lines: orderPreviewLines(buildOrderMigrationPreview(rows), read.lines),
    groups: [
      { label: '새 주문서', tone: 'green', rows: rows.filter(({ fault }) => !fault), columns },
      {
        label: '이관 불가',
        tone: 'red',
        note: '(실패로 처리됩니다)',
        rows: rows.filter(({ fault }) => fault),
        columns: [
          ...columns.filter(({ key }) => OF_REFUSED.includes(key)),
          { key: 'fault', label: '사유', wrap: true },
        ],
      },
    ],
  })
}

const recipientColumns: PreviewColumn[] = [
  rowNumber,
  ...textColumns({ name: ['고객명', '100px'] }),
  {
    key: 'number',
    label: '인정번호',
    width: '140px',
    blur: true,
    wrap: true,
    // `tone` looks for this very word to colour a missing number, so the two must change together.
    value: ({ number }) => number || '없음',
    tone: (number) => (number === '없음' ? 'amber' : undefined),
  },
  { key: 'phone1', label: '연락처1', width: '124px', format: shown, blur: true, wrap: true },
  ...textColumns({
    address: '주소',
    customer_type: ['카테고리', '80px'],
    sub_type: ['자격유형', '80px'],
  }),
  { key: 'reason', label: '사유', format: shown, wrap: true },
]

/** Refused clients show only these columns and the reason. */
const refusedColumns: PreviewColumn[] = [
  ...recipientColumns.filter(({ key }) => ['rowIndex', 'name', 'number', 'phone1'].includes(key)),
  { key: 'reason', label: '사유', wrap: true },
]

/** The server's preview and its rules for matching clients. */
function recipientsQuestion(preview: RecipientsMigrationPreview, remarks: readonly Line[]): Question {
  const { totalRows, newRows, updateRows, skipRows, invalidRows, noRegNumCount } = preview
  // Clients matched by name only, or by number under another name, are updates too and are listed
  // first. The reply may lack these two lists.
  const updates = [...(preview.nameOnlyRows ?? []), ...(preview.nameMismatchRows ?? []), ...updateRows]
  // Skipped and refused rows are not written. With 2 new rows and 3 updates the button says '5건 이관
  // 실행', and with none it has no number.
  const written = newRows.length + updates.length
  const columns = recipientColumns
  return {
    title: '고객 이관 미리보기',
    ok: written ? `${written}건 이관 실행` : '이관 실행',
    width: '1050px',
    tiles: [
      { label: '전체', count: totalRows, tone: 'slate' },
      { label: '새로 등록', count: newRows.length, tone: 'green' },
      { label: '기존 갱신', count: updates.length, tone: 'blue' },
      { label: '동일 스킵', count: skipRows.length, tone: 'slate' },
      { label: '이관 불가', count: invalidRows.length, tone: 'red' },
    ],
    lines: [
      ...remarks,
      ...(noRegNumCount
        ? [
            {
              text: `⚠ 인정번호가 없는 행이 **${noRegNumCount}**건입니다. 이름+연락처1 로만 같은 사람을 찾을 수 있고, 연락처도 없으면 다시 이관할 때 중복으로 쌓입니다.`,
              tone: 'amber' as const,
            },
          ]
        : []),
    ],
    groups: [
      { label: '새로 등록', tone: 'green', rows: newRows, columns },
      { label: '기존 갱신', tone: 'blue', rows: updates, columns },
      {
        label: '동일 스킵',
        tone: 'slate',
        note: '(내용이 같아 저장하지 않습니다)',
        rows: skipRows,
        columns,
      },
      {
        label: '이관 불가',
        tone: 'red',
        note: '(실패로 처리됩니다)',
        rows: invalidRows,
        columns: refusedColumns,
      },
    ],
    notes: [
      '**이름·인정번호가 둘 다 같으면** 같은 고객으로 보고 갱신합니다 (내용까지 같으면 스킵).',
      '**인정번호만 같으면** 같은 사람으로 보되 **기존 이름을 덮어쓰지 않습니다**.',
      '**이름만 같고 인정번호가 다르면** 동명이인이라 새 고객으로 등록합니다.',
      '**인정번호가 없는 행은** **이름+연락처1**로, 그래도 못 찾으면 **이름만**으로 찾습니다 — 이 경우 동명이인이 한 명으로 합쳐질 수 있어 위의 **이름만 일치** 목록을 확인해주세요.',
    ],
  }
}

/**
 * A null question means that `readFileOf` has already told the user why. Failures of the request
 * or of the dialog are shown here and count as a refusal, so the caller never gets an exception
 * from them.
 */
export const previewRecipientsUpload: PreviewFile = async (file) => {
  try {
    const question = await analyse('고객', async () => {
      const read = await readFileOf('CLIENT_SHEET', file)
      if (!read) return null
      // Sends the raw cells. `rowIndex` is spread last, so a column of that name can't replace the
      // row's own number.
      const rows = read.rows
        .filter(({ fault }) => !fault)
        .map(({ rowIndex, cells }) => ({ ...cells, rowIndex }))
      const { data } = await ask('POST /previewRecipientsMigration', { rows }, LONG_REQUEST)
      // The server can't see merged cells in these rows.
      const refused = read.rows
        .filter(({ fault }) => fault)
        .map(({ rowIndex, fields, fault: reason }) => ({ ...fields, rowIndex, reason }))
      // The rows held back are added to the server's count: 8 counted there and 2 refused here
      // make 10. Sorting then puts both kinds of refused rows back in the order of the sheet.
      data.totalRows += refused.length
      data.invalidRows = [...refused, ...data.invalidRows].sort((one, other) => one.rowIndex - other.rowIndex)
      return recipientsQuestion(data, read.lines)
    })
    return question !== null && (await confirmImport(question))
  } catch (error) {
    await showFailure(error, '오류', '미리보기 처리 중 오류가 발생했습니다.')
    return false
  }
}
