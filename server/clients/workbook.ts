import { readFileSync } from 'node:fs'
import { readWorkbook, refuse, workbookReply, type Call, type Records, type Route, type Row } from '../engine'
import { addClient, changeClient } from './client'
import { digitsOf } from './tables'

/** Headers of the client workbook and the fields they fill. */
const columns: Record<string, string> = {
  고객명: 'name',
  '인정번호(주민번호)': 'number',
  주소1: 'address',
  상세주소1: 'address_detail',
  주소2: 'address2',
  상세주소2: 'address_detail2',
  보호자명: 'guard_name',
  보호자관계: 'guard_target',
  담당자: 'manager',
  연락처1: 'phone1',
  연락처2: 'phone2',
  카테고리: 'customer_type',
  자격유형: 'sub_type',
  비고: 'remark',
}

const otherHeaders: Record<string, string> = {
  인정번호: 'number',
  주민번호: 'number',
  주소: 'address',
  연락처: 'phone1',
}

function clientFrom(row: Row): Row {
  const fields = Object.entries({ ...otherHeaders, ...columns })
    .filter(([header]) => row[header] !== undefined && row[header] !== null)
    .map(([header, field]) => [field, String(row[header]).trim()])
  const client = Object.fromEntries(fields.filter(([, value]) => value))
  if (/^L/i.test(client.number ?? ''))
    Object.assign(client, { type: '급여', target: client.sub_type ?? '일반' })
  return client
}

type Fate = 'new' | 'update' | 'nameMismatch' | 'nameOnly' | 'skip' | 'invalid'

/** What becomes of one row: a client is found by number, without one by name. */
function judge(records: Records, client: Row): { fate: Fate; reason: string; known?: Row } {
  if (!client.name) return { fate: 'invalid', reason: '고객명이 없습니다.' }
  const digits = digitsOf(client.number)
  const known = records.first('clients', digits ? { digits } : { name: client.name })
  if (!known) return { fate: 'new', reason: '새로 등록됩니다.' }
  if (Object.entries(client).every(([field, value]) => String(known[field] ?? '') === value)) {
    return { fate: 'skip', reason: '이미 같은 내용으로 등록되어 있습니다.', known }
  }
  if (!digits) return { fate: 'nameOnly', reason: '인정번호가 없어 같은 이름의 고객을 갱신합니다.', known }
  if (known.name !== client.name) {
    return { fate: 'nameMismatch', reason: `같은 번호로 등록된 이름: ${known.name}`, known }
  }
  return { fate: 'update', reason: '기존 고객 정보를 갱신합니다.', known }
}

function preview({ records, input }: Call): Row {
  const rows: Row[] = Array.isArray(input.rows) ? input.rows : []
  const judged = rows.map((row, index) => {
    const client = clientFrom(row)
    const { fate, reason } = judge(records, client)
    const { name, number, phone1, address, customer_type, sub_type } = client
    const rowIndex = row.rowIndex ?? index + 2
    return { fate, row: { rowIndex, name, number, phone1, address, customer_type, sub_type, reason } }
  })
  const of = (fate: Fate) => judged.filter((entry) => entry.fate === fate).map(({ row }) => row)
  return {
    data: {
      totalRows: rows.length,
      newRows: of('new'),
      updateRows: of('update'),
      nameMismatchRows: of('nameMismatch'),
      nameOnlyRows: of('nameOnly'),
      skipRows: of('skip'),
      invalidRows: of('invalid'),
      noRegNumCount: judged.filter(({ row }) => !row.number).length,
    },
  }
}

/** The rows of an uploaded workbook; a file that is none is refused with a clear text. */
export function uploadedRows(call: Call, headers: string[] = Object.keys(columns)): Row[] {
  const [file] = call.uploads
  if (!file) refuse(400, '엑셀 파일을 선택해주세요.')
  try {
    return readWorkbook(readFileSync(file.path), headers)
  } catch (error) {
    const isHuge = (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE'
    return refuse(400, isHuge ? '엑셀 파일의 내용이 너무 큽니다.' : '엑셀 파일을 읽을 수 없습니다.')
  }
}

function upload(call: Call): Row {
  const counts = { rowsInserted: 0, rowsUpdated: 0, rowsSkipped: 0, rowsNoRegNum: 0 }
  const failedRows: Row[] = []
  for (const { rowIndex, ...row } of uploadedRows(call)) {
    const client = clientFrom(row)
    const { fate, reason, known } = judge(call.records, client)
    if (fate === 'invalid') {
      failedRows.push({ rowIndex, error: reason, data: row })
      continue
    }
    if (!client.number) counts.rowsNoRegNum++
    if (fate === 'skip') counts.rowsSkipped++
    else if (known) {
      changeClient(call.records, known.id, client)
      counts.rowsUpdated++
    } else {
      addClient(call.records, client)
      counts.rowsInserted++
    }
  }
  const rowsProcessed = counts.rowsInserted + counts.rowsUpdated
  return { data: { rowsProcessed, rowsFailed: failedRows.length, ...counts, failedRows } }
}

function template({ input }: Call) {
  const sample = [
    '홍길동',
    '',
    '서울특별시 중구 보기로 1',
    '101호',
    '',
    '',
    '홍보호',
    '자녀',
    '',
    '01000000000',
    '',
  ]
  const kind = input.variant === 'basic' ? ['산소', '기초'] : ['일반', '일반']
  return workbookReply(
    input.variant === 'basic' ? '기초수급자 일괄등록 템플릿.xlsx' : '고객 일괄등록 템플릿.xlsx',
    {
      name: '고객',
      headers: Object.keys(columns),
      rows: [[...sample, ...kind, '']],
    },
  )
}

export const clientWorkbookRoutes: Route[] = [
  { on: 'POST /previewRecipientsMigration', needs: ['rows[]'], run: preview },
  { on: 'POST /uploadRecipientsExcel', run: upload },
  { on: 'GET /downloadBeneficiaryExcelTemplate', run: template, for: 'everybody' },
]
