import { CLIENT_COLUMNS, OTHER_CLIENT_HEADERS } from '@bridge/imports/columns'
import {
  digitsOf,
  uploadedRows,
  workbookReply,
  type Call,
  type Records,
  type Route,
  type Row,
} from '../engine'
import { addClient, changeClient } from './client'

const columns = Object.entries({ ...OTHER_CLIENT_HEADERS, ...CLIENT_COLUMNS })

function clientFrom(row: Row): Row {
  const client: Row = {}
  for (const [header, field] of columns) {
    const value = String(row[header] ?? '').trim()
    if (value) client[field] = value
  }
  if (/^L/i.test(client.number ?? ''))
    Object.assign(client, { type: '급여', target: client.sub_type ?? '일반' })
  return client
}

type Fate = 'new' | 'update' | 'nameMismatch' | 'nameOnly' | 'skip' | 'invalid'
interface Judgement {
  fate: Fate
  reason: string
  known?: Row
}

const categories = ['일반', '산소', '보장구', '당뇨']
const eligibilities = ['일반', '기초', '차상위', '의료급여']

function faultOf({ name, type, customer_type: category = '일반', sub_type: eligibility = '일반' }: Row) {
  if (!name) return '고객명이 없습니다.'
  if (type === '급여') return ''
  if (!categories.includes(category)) return `카테고리를 알 수 없습니다: ${category}`
  if (!eligibilities.includes(eligibility)) return `자격유형을 알 수 없습니다: ${eligibility}`
  const isOxygenAid = category === '산소' && eligibility === '의료급여'
  return isOxygenAid ? '카테고리 "산소"에는 자격유형 "의료급여"가 없습니다.' : ''
}

const plain = (value: unknown) => String(value ?? '').replace(/[\s-]/g, '')
const saysNothingNew = (client: Row, known: Row) =>
  Object.entries(client).every(([field, value]) => plain(known[field]) === plain(value))

/** Says of one row after the other what becomes of it; a row knows those before it. */
function clientJudge(records: Records) {
  const byDigits = new Map<string, Row[]>()
  const byName = new Map<string, Row[]>()
  function put(index: Map<string, Row[]>, key: string, client: Row): void {
    const listed = index.get(key)
    const at = listed?.findIndex(({ id }) => id === client.id) ?? -1
    if (!listed) index.set(key, [client])
    else if (at < 0) listed.push(client)
    else listed[at] = client
  }
  function note(client: Row): void {
    if (digitsOf(client.number)) put(byDigits, digitsOf(client.number), client)
    put(byName, client.name, client)
  }
  for (const client of records.list('clients')) note(client)
  const taken = new Set<unknown>()

  /** Without a number, people of one name are told apart by their telephone. */
  function withoutNumber(client: Row, namesakes: readonly Row[]): Judgement | undefined {
    const phone = digitsOf(client.phone1)
    const same = namesakes.filter((one) => phone && digitsOf(one.phone1) === phone)
    if (same.length === 1) {
      return { fate: 'update', reason: '이름과 연락처가 같은 고객을 갱신합니다.', known: same[0] }
    }
    const [only, ...others] = namesakes
    const isOther = !only || others.length || taken.has(only.id) || (phone && digitsOf(only.phone1))
    if (!isOther) return { fate: 'nameOnly', reason: '이름만 일치하는 고객을 갱신합니다.', known: only }
  }

  return {
    judge(client: Row): Judgement {
      const fault = faultOf(client)
      if (fault) return { fate: 'invalid', reason: fault }
      const digits = digitsOf(client.number)
      const alike = (digits ? byDigits.get(digits) : byName.get(client.name)) ?? []
      const known = alike.find((one) => saysNothingNew(client, one))
      if (known) return { fate: 'skip', reason: '이미 같은 내용으로 등록되어 있습니다.', known }
      const added: Judgement = { fate: 'new', reason: '새로 등록됩니다.' }
      if (!digits) return withoutNumber(client, alike) ?? added
      const same = alike.find(({ name }) => name === client.name)
      if (same) return { fate: 'update', reason: '기존 고객 정보를 갱신합니다.', known: same }
      if (!alike.length) return added
      return { fate: 'nameMismatch', reason: `같은 번호로 등록된 이름: ${alike[0].name}`, known: alike[0] }
    },
    /** Rows that name nobody but by a name do not mean somebody whom another row has written. */
    written(client: Row): void {
      taken.add(client.id)
      note(client)
    },
  }
}

/** Whoever is known by the number keeps the name. */
const changeOf = (client: Row, known: Row): Row => ({ ...client, name: known.name })

function preview({ records, input }: Call): Row {
  const rows: Row[] = input.rows
  const { judge, written } = clientJudge(records)
  const judged = rows.map((row, index) => {
    const client = clientFrom(row)
    const { fate, reason, known } = judge(client)
    if (known && fate !== 'skip') written({ ...known, ...changeOf(client, known) })
    if (fate === 'new') written({ ...client, id: `row ${index}` })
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
      noRegNumCount: judged.filter(({ row }) => !digitsOf(row.number)).length,
    },
  }
}

function upload(call: Call): Row {
  const counts = { rowsInserted: 0, rowsUpdated: 0, rowsSkipped: 0, rowsNoRegNum: 0 }
  const failedRows: Row[] = []
  const { judge, written } = clientJudge(call.records)
  for (const { rowIndex, ...row } of uploadedRows(call, Object.keys(CLIENT_COLUMNS))) {
    const client = clientFrom(row)
    const { fate, reason, known } = judge(client)
    if (fate === 'invalid') {
      failedRows.push({ rowIndex, error: reason, data: row })
      continue
    }
    if (fate === 'skip') {
      counts.rowsSkipped++
      continue
    }
    if (!digitsOf(client.number)) counts.rowsNoRegNum++
    counts[known ? 'rowsUpdated' : 'rowsInserted']++
    written(
      known
        ? changeClient(call.records, known.id, changeOf(client, known))!
        : addClient(call.records, client),
    )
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
      headers: Object.keys(CLIENT_COLUMNS),
      rows: [[...sample, ...kind, '']],
    },
  )
}

export const clientWorkbookRoutes: Route[] = [
  { on: 'POST /previewRecipientsMigration', required: ['rows[]'], run: preview },
  { on: 'POST /uploadRecipientsExcel', run: upload },
  { on: 'GET /downloadBeneficiaryExcelTemplate', run: template, for: 'everybody' },
]
