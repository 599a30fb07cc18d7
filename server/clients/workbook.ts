import { careNumber, digitsOf } from '@bridge/imports/numbers'
import { peopleAmong, plainName, wholeNumber, type FoundPerson } from '@bridge/imports/person'
import { readRecords, sampleCells, templateHeaders, type FieldsOf } from '@bridge/imports/read-records'
import { CLIENT_SHEET, isByResident, splitCells, withNotes } from '@bridge/imports/sheets'
import {
  differing,
  importRows,
  refuse,
  rowsByRecord,
  without,
  workbookReply,
  type Call,
  type Records,
  type Route,
  type Row,
} from '../engine'
import { addClient, changeClient } from './client'

type Fields = FieldsOf<typeof CLIENT_SHEET>
type Outcome = 'new' | 'update' | 'nameMismatch' | 'nameOnly' | 'skip' | 'invalid'
interface Judgement {
  outcome: Outcome
  reason: string
  /** The client that the row changes or repeats. */
  known?: Row
}

const TARGETS = ['일반', '기초', '감경', '의료급여']
const ELIGIBILITIES = ['일반', '기초', '차상위', '의료급여']

/** A telephone that the client has in the other field stays there. */
function phonesFor({ phone1, phone2 }: Fields, known: Row = {}): Row {
  const isIn = (field: string, phone?: string) => phone && digitsOf(phone) === digitsOf(known[field])
  if (!phone2 && isIn('phone2', phone1)) return {}
  return !phone1 && isIn('phone1', phone2) ? {} : { phone1, phone2 }
}

const partsOf = (remark?: string | null) => (remark ?? '').split(' / ').filter(Boolean)

/** A further row of a client in the same file adds telephones and remarks. */
function joinedTo(known: Row, row: Fields): Fields {
  const phones = [known.phone1, known.phone2, row.phone1, row.phone2].filter(Boolean).join(' / ')
  const remark = [...new Set([known.remark, row.remark].flatMap(partsOf))].join(' / ')
  const { phone2: _, ...others } = row
  return { ...others, ...(phones && { phone1: phones }), ...(remark && { remark }) }
}

/** The fields that a row changes. Blank cells keep the stored values. */
function changesOf(row: Fields, known?: Row): Row {
  const category = row.customer_type ?? (known?.type === '급여' ? '' : known?.customer_type)
  const { fields, notes } = splitCells(row, category)
  const { sub_type, customer_type, resident, phone1: _, phone2: __, ...others } = fields
  const isCareAlone = isByResident(category) && careNumber(fields.number) !== ''
  if (isCareAlone) notes.push(known?.type === '급여' ? `카테고리 ${category}` : `인정번호 ${fields.number}`)
  const number = isCareAlone ? undefined : fields.number
  // A masked number must not replace a complete one.
  const isLess = (stored: unknown, written?: string) => wholeNumber(stored) && !wholeNumber(written)
  const isResident =
    wholeNumber(number) && !isByResident(category) && wholeNumber(number) === wholeNumber(known?.resident)
  const newNumber = isLess(known?.number, number) || isResident ? undefined : number
  const isBenefit = newNumber ? Boolean(careNumber(newNumber)) : known?.type === '급여'
  const classes = isBenefit
    ? { type: '급여', target: sub_type ?? (known?.target || '일반') }
    : { customer_type, sub_type }
  // A stored remark can have further parts, from other columns or rows.
  const stored = partsOf(known?.remark)
  const hasRemark = partsOf(row.remark).every((part) => stored.includes(part))
  const changes = {
    ...others,
    ...classes,
    ...phonesFor(fields, known),
    number: newNumber,
    resident: isLess(known?.resident, resident) ? undefined : resident,
    name: known?.name ?? fields.name,
    remark: withNotes(hasRemark ? known?.remark : row.remark, notes),
  }
  return Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined))
}

function faultOf(client: Row): string {
  const { type, target, customer_type: category, sub_type: eligibility = '일반' } = client
  const [own, allowed] = type === '급여' ? [target, TARGETS] : [eligibility, ELIGIBILITIES]
  if (!allowed.includes(own)) return `자격유형은 ${allowed.join(', ')} 중 하나여야 합니다. (입력값: ${own})`
  return type !== '급여' && category === '산소' && eligibility === '의료급여'
    ? '카테고리 "산소"에는 자격유형 "의료급여"가 없습니다.'
    : ''
}

const UNCLEAR_CLIENT =
  '같은 이름의 고객이 있어 같은 사람인지 알 수 없습니다. 고객 정보와 이 행에 주민번호나 연락처를 함께 채워주세요.'

/** Stores one row per call and returns its outcome. The preview uses it, too, and rolls back. */
function clientImport(records: Records) {
  const people = peopleAmong(records.list('clients'))
  const rows = rowsByRecord(CLIENT_SHEET)
  const changesTo = (client: Row, fields: Fields) =>
    changesOf(rows.has(client.id) ? joinedTo(client, fields) : fields, client)

  /** One person can have two cards, one with the care number and one with the resident number. */
  function find(row: Fields): FoundPerson<Row> {
    const { name, number } = splitCells(row, row.customer_type).fields
    const own = people
      .like({ name, number })
      .find((card) => wholeNumber(number) && wholeNumber(card.number) === wholeNumber(number))
    return own && plainName(own.name) === plainName(name)
      ? { same: own, unclear: [] }
      : people.find(splitCells(row).fields)
  }

  function isOtherCard(row: Fields, known: Row): boolean {
    const { number } = changesOf(row, known)
    if (!wholeNumber(number) || !wholeNumber(known.number)) return false
    if (careNumber(number) === careNumber(known.number)) return false
    const isNamed = row.number?.split('/').some((one) => wholeNumber(one) === wholeNumber(known.number))
    return Boolean(careNumber(known.number)) || !isNamed
  }

  function outcomeOf(fields: Fields): Judgement {
    const { same, unclear, sameNumber } = find(fields)
    const known = [same ?? unclear]
      .flat()
      .find(
        (client) =>
          !Object.keys(differing({ ...changesTo(client, fields), name: fields.name }, client)).length,
      )
    if (known) return { outcome: 'skip', reason: '이미 같은 내용으로 등록되어 있습니다.', known }
    if (same && !isOtherCard(fields, same))
      return { outcome: 'update', reason: '기존 고객 정보를 갱신합니다.', known: same }
    if (sameNumber) {
      return {
        outcome: 'nameMismatch',
        reason: `같은 번호로 등록된 이름: ${sameNumber.name}`,
        known: sameNumber,
      }
    }
    const [only, ...others] = unclear
    if (!only) return { outcome: 'new', reason: '새로 등록됩니다.' }
    const isNameAlone = !digitsOf(fields.number) && !others.length && !rows.has(only.id)
    return isNameAlone
      ? { outcome: 'nameOnly', reason: '이름만 일치하는 고객을 갱신합니다.', known: only }
      : { outcome: 'invalid', reason: UNCLEAR_CLIENT }
  }

  return (fields: Fields, rowIndex: number): Judgement => {
    const judgement = outcomeOf(fields)
    const { outcome, known } = judgement
    if (outcome === 'invalid') return judgement
    const isKept = outcome === 'skip'
    const changes = isKept ? {} : known ? changesTo(known, fields) : changesOf(fields)
    const cells = without(fields, 'name', 'number', 'phone1', 'phone2', 'remark')
    const fault =
      (!isKept && faultOf({ ...known, ...changes })) || (known && rows.add(known.id, rowIndex, cells))
    if (fault) return { outcome: 'invalid', reason: fault }
    if (isKept) return judgement
    const client = known ? changeClient(records, known.id, changes)! : addClient(records, changes)
    if (!known) rows.add(client.id, rowIndex, cells)
    people.put(client, known)
    return judgement
  }
}

function preview({ records, input }: Call): Row {
  const judged = records.rehearse(() => {
    const store = clientImport(records)
    return readRecords(CLIENT_SHEET, input.rows).map(({ rowIndex, fields, fault }) => {
      const { outcome, reason } = fault
        ? { outcome: 'invalid' as const, reason: fault }
        : store(fields, rowIndex)
      const { name, number, phone1, address, customer_type, sub_type } = fields
      return { outcome, row: { rowIndex, name, number, phone1, address, customer_type, sub_type, reason } }
    })
  })
  const of = (outcome: Outcome) => judged.filter((entry) => entry.outcome === outcome).map(({ row }) => row)
  return {
    data: {
      totalRows: judged.length,
      newRows: of('new'),
      updateRows: of('update'),
      nameMismatchRows: of('nameMismatch'),
      nameOnlyRows: of('nameOnly'),
      skipRows: of('skip'),
      invalidRows: of('invalid'),
      noRegNumCount: judged.filter(({ outcome, row }) => outcome !== 'invalid' && !digitsOf(row.number))
        .length,
    },
  }
}

function upload(call: Call): Row {
  const { records } = call
  const store = clientImport(records)
  let rowsNoRegNum = 0
  const counts = importRows(call, CLIENT_SHEET, (fields, rowIndex) => {
    const { outcome, reason, known } = store(fields, rowIndex)
    if (outcome === 'invalid') refuse(400, reason)
    if (outcome === 'skip') return 'skipped'
    if (!digitsOf(fields.number)) rowsNoRegNum++
    return known ? 'updated' : 'inserted'
  })
  return { data: { ...counts, rowsNoRegNum } }
}

function template({ input }: Call) {
  const isBasic = input.variant === 'basic'
  const headers = templateHeaders(CLIENT_SHEET)
  const sample = sampleCells(CLIENT_SHEET)
  sample[headers.indexOf('카테고리')] = isBasic ? '산소' : '일반'
  sample[headers.indexOf('자격유형')] = isBasic ? '기초' : '일반'
  const fileName = isBasic ? '기초수급자 일괄등록 템플릿.xlsx' : '고객 일괄등록 템플릿.xlsx'
  return workbookReply(fileName, { name: '고객', headers, rows: [sample] })
}

export const clientWorkbookRoutes: Route[] = [
  { on: 'POST /previewRecipientsMigration', required: ['rows[]'], run: preview },
  { on: 'POST /uploadRecipientsExcel', run: upload },
  { on: 'GET /downloadBeneficiaryExcelTemplate', run: template, for: 'everybody' },
]
