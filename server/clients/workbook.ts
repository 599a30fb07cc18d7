/*
 * Turns the rows of a client spreadsheet into new or changed client records, and serves a preview,
 * the import itself and a template to fill in. Preview and upload build their store function with
 * the same importer, so both judge rows by the same rules. For each row, the importer looks for a
 * matching person, works out the changed fields, checks the resulting client and only then writes
 * it. One importer keeps its list of people and its register of used clients from row to row, so
 * the order of the rows matters: a later row is compared with what earlier rows stored.
 */
import { digitsOf } from '@bridge/imports/numbers'
import { peopleAmong, wholeNumber, withoutSpaces } from '@bridge/imports/person'
import {
  readSentRows,
  sampleCells,
  templateHeaders,
  type FieldsOf,
  type ReadRow,
} from '@bridge/imports/read-rows'
import { CLIENT_SHEET, isByResident } from '@bridge/imports/columns'
import {
  differing,
  firstRows,
  importRows,
  refuse,
  repeats,
  without,
  workbookReply,
  type Call,
  type Records,
  type Route,
  type Row,
} from '../engine'
import { addClient, changeClient } from './client'
import { numbersOf, phonesOf, withNumbers, withPhones, type Tell } from './import-contact'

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

/**
 * A group for which isByResident holds overrides the category column. Otherwise customer_type
 * counts, and the group stands in where customer_type is undefined.
 */
const categoryOf = ({ group, customer_type = group }: Fields) => (isByResident(group) ? group : customer_type)

/** The fields that a row fills or corrects. `tell` names replaced telephones and what finds no place. */
function changesOf(row: Fields, known: Row | undefined, tell: Tell): Row {
  const { name, remark, sub_type } = row
  const customer_type = categoryOf(row)
  // Matters only without a known client: a care number makes the new card 급여, unless the category
  // goes by the resident number. For a known client, the stored type decides below.
  const isNewBenefit = numbersOf(row.number, row.resident).care && !isByResident(customer_type)
  const card: Row =
    known ?? (isNewBenefit ? { name, type: '급여', target: '일반' } : { name, type: '비급여' })
  const isBenefit = card.type === '급여'
  // The sheet has one eligibility column, sub_type, but a 급여 card keeps that value in target. Such
  // a card has no place for the category.
  const classes = isBenefit ? { target: sub_type } : { customer_type, sub_type }
  const others = { 이름: [card.name, name], 비고: [card.remark || remark, remark] }
  // A stored name or remark is not overwritten; a different value is only reported. Differences in
  // spacing do not count, and an empty stored remark takes the written one without a message.
  for (const [label, [stored, written]] of Object.entries(others))
    if (written && withoutSpaces(stored) !== withoutSpaces(written)) tell(`${label} "${written}" 저장 안 함`)
  if (isBenefit && isByResident(customer_type)) tell(`카테고리 ${customer_type} 저장 안 함`)
  const changes = {
    ...without(row, 'name', 'customer_type', 'sub_type', 'mobile', 'landline', 'group'),
    ...classes,
    ...withNumbers(card, [row.number, row.resident], tell),
    ...withPhones(card, row, tell),
    remark: card.remark || remark,
  }
  // Undefined means that the row says nothing about a field. Left in, it would overwrite values in
  // the spread below: an undefined sub_type would erase the target 일반 of a new 급여 card.
  const given = Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined))
  if (!known) return { ...card, ...given }
  // A blank stored sub_type is compared as 일반, so a row that says 일반 does not count as a
  // correction of it.
  const corrected = differing(given, { ...known, sub_type: known.sub_type || '일반' })
  // The old flat does not belong to a new address.
  if (corrected.address && known.address_detail && !row.address_detail)
    tell(`주소1 "${known.address} ${known.address_detail}" → "${row.address}"`)
  return corrected
}

/**
 * Returns the reason why a client cannot be stored, or an empty string. The allowed values depend
 * on the type: 차상위 passes for 비급여 but fails for 급여, and 감경 the other way round. A missing sub_type
 * counts as 일반, whereas a missing target is a fault.
 */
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
  const rows = firstRows(CLIENT_SHEET)

  // Classifies a row without storing anything. The order of the tests matters: a match on the
  // person comes before a number stored under another name, and candidates known only as unclear
  // come last.
  function outcomeOf(fields: Fields): Judgement {
    const { name } = fields
    const { care, resident, part } = numbersOf(fields.number, fields.resident)
    const numbers = [care, resident].map(wholeNumber).filter(Boolean)
    // One person can have two cards, one with the care number and one with the resident number.
    const own = (isByResident(categoryOf(fields)) && resident) || care || resident
    // This search uses all that the row tells about the person. The next one uses only the number
    // that fits the row's category and takes precedence, so that of a person's two cards the
    // fitting one is changed.
    const found = people.find({ name, number: care ?? part, resident, phone: phonesOf(fields).join('/') })
    const { sameNumber, unclear } = found
    const same = people.find({ name, number: own }).same ?? found.same
    const known = [same?.number, same?.resident].map(wholeNumber).filter(Boolean)
    // Two sets of numbers without a common one mean a different card of the same person, so the
    // row does not update this one. If either side has no number, nothing contradicts the match.
    const isOtherCard = known.length && numbers.length && !known.some((one) => numbers.includes(one))
    if (same && !isOtherCard)
      return { outcome: 'update', reason: '기존 고객 정보를 갱신합니다.', known: same }
    if (sameNumber) {
      // The row still changes this client, but the stored name stays, because changesOf leaves the
      // name out and reports the difference.
      const reason = `같은 번호로 등록된 이름: ${sameNumber.name}`
      return { outcome: 'nameMismatch', reason, known: sameNumber }
    }
    /** The empty fields that the row fills; undefined if it contradicts the card. */
    const filledOn = (client: Row) => {
      // Here the callback serves as a signal: any message from changesOf means that the row
      // contradicts this card. A change to a field that already has a value counts as a
      // contradiction, too.
      let isOther = false
      const names = Object.keys(changesOf(fields, client, () => (isOther = true)))
      return isOther || names.some((field) => client[field]) ? undefined : names
    }
    const repeated = unclear.find((client) => filledOn(client)?.length === 0)
    // The reason can stay empty: the store function works out the same empty changes again and
    // gives its own text for a kept card.
    if (repeated) return { outcome: 'skip', reason: '', known: repeated }
    const [only, ...others] = unclear
    if (!only) return { outcome: 'new', reason: '새로 등록됩니다.' }
    // A name alone is enough only if the row has no number in its number column, there is a single
    // candidate, no earlier row has used it, and the row merely fills gaps.
    return !digitsOf(fields.number) && !others.length && !rows.has(only.id) && filledOn(only)
      ? { outcome: 'nameOnly', reason: '이름만 일치하는 고객을 갱신합니다.', known: only }
      : { outcome: 'invalid', reason: UNCLEAR_CLIENT }
  }

  return ({ rowIndex, fields }: ReadRow<typeof CLIENT_SHEET>, tell: Tell): Judgement => {
    const judgement = outcomeOf(fields)
    const { outcome, known } = judgement
    if (outcome === 'invalid') return judgement
    const changes = changesOf(fields, known, tell)
    const isKept = known && !Object.keys(changes).length
    // A row that changes nothing is not checked, so a stored client with an eligibility outside
    // the lists does not turn its own repetition into an invalid row.
    const fault = isKept ? '' : faultOf({ ...known, ...changes })
    if (fault) return { outcome: 'invalid', reason: fault }
    // Enters the row before the return for kept cards, so that a row without changes also counts
    // as a use of the client.
    const first = known && rows.add(known.id, { rowIndex, fields })
    if (first?.others) return { outcome: 'invalid', reason: repeats(first) }
    if (isKept) return { outcome: 'skip', reason: '이미 같은 내용으로 등록되어 있습니다.', known }
    const client = known ? changeClient(records, known.id, changes)! : addClient(records, changes)
    // A new client has an id only after it is stored. Without this entry, a later row with just
    // the same name could pass as nameOnly and change the client added here.
    if (!known) rows.add(client.id, { rowIndex, fields })
    people.put(client, known)
    return judgement
  }
}

function preview({ records, input }: Call): Row {
  const judged = records.rehearse(() => {
    const store = clientImport(records)
    return readSentRows(CLIENT_SHEET, input.rows).map((row) => {
      const { rowIndex, fields, fault } = row
      const told: string[] = []
      // A row that could not be read properly never reaches the store function, so it cannot
      // influence the rows after it.
      const judged: Judgement = fault
        ? { outcome: 'invalid', reason: fault }
        : store(row, (text) => told.push(text))
      // Messages about single values replace the general reason, but an invalid row keeps the
      // reason for its refusal.
      const reason = (judged.outcome !== 'invalid' && told.join(', ')) || judged.reason
      const { name, number, address, customer_type, sub_type } = fields
      const [phone1] = phonesOf(fields)
      return {
        outcome: judged.outcome,
        row: { rowIndex, name, number, phone1, address, customer_type, sub_type, reason },
      }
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
  const counts = importRows(call, CLIENT_SHEET, (fields, row, tell) => {
    const { outcome, reason, known } = store(row, tell)
    if (outcome === 'invalid') refuse(400, reason)
    if (outcome === 'skip') return 'skipped'
    if (!digitsOf(fields.number)) rowsNoRegNum++
    // The outcomes nameMismatch and nameOnly also carry a known client, so they count as updates.
    return known ? 'updated' : 'inserted'
  })
  return { data: { ...counts, rowsNoRegNum } }
}

function template({ input }: Call) {
  const isBasic = input.variant === 'basic'
  const headers = templateHeaders(CLIENT_SHEET)
  const sample = sampleCells(CLIENT_SHEET)
  // Headers and sample cells share their positions, so a cell is found through the text of its
  // header.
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
