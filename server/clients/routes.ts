/*
 * Answers the requests of the client pages: lists, counts, searches, changes and removals.
 * Handlers read the input, check it and leave the writing to the functions of `./client`. A single
 * change and the grid editor share one check, which returns a text instead of refusing, so that
 * one bad row does not stop the others. Searches and counts rely on the derived columns of the
 * clients table, such as `digits`, `phones` and `classes`.
 */
import { wholeNumber, withoutSpaces } from '@bridge/imports/person'
import {
  digitsOf,
  refuse,
  writableFields,
  without,
  type Call,
  type Records,
  type Route,
  type Row,
} from '../engine'
import { findClient, ordersOf } from '../effects/clients'
import { addClient, briefOf, changeClient, registered, removeClients } from './client'
import { clientWorkbookRoutes } from './workbook'
import { clientsFromOrdersRoutes } from './from-orders'
import { prescriptionInfo } from './prescription-info'

function withSource(client: Row): Row {
  // Every type other than 급여 counts as non-benefit, an empty one too.
  const isNonBenefit = client.type !== '급여'
  return { ...client, isNonBenefit, source: isNonBenefit ? 'b_recipients' : 'recipients' }
}

function list({ records, input }: Call): Row {
  // A missing, zero or unreadable limit becomes 10 and a negative one 1, so the division for
  // `total_page` never meets zero.
  const limit = Math.max(Number(input.limit) || 10, 1)
  const page = Math.max(Number(input.page) || 1, 1)
  const where = {
    type: input.type || undefined,
    classes: input.target ? { contains: input.target } : undefined,
  }
  // Numbers are found with and without hyphens.
  const isNumber = /^[\d -]*\d[\d -]*$/.test(input.search ?? '')
  // 010-1111-0001 is looked up as 01011110001 in the digit columns. A care number with its leading
  // L is no match for the pattern and is searched as text.
  const search = isNumber
    ? { text: digitsOf(input.search), in: ['digits', 'phones'] }
    : { text: input.search, in: ['name', 'number'] }
  // Only the four listed sorts get into the sort text; anything else means newest id first. The id
  // also breaks ties, so that clients with equal names keep their place from page to page.
  const [, field, direction] = /^(name|created_at)_(asc|desc)$/.exec(input.sort ?? '') ?? ['', 'id', 'desc']
  const rows = records.list('clients', where, {
    search,
    sort: `${field} ${direction}, id desc`,
    limit,
    offset: (page - 1) * limit,
  })
  // Takes the same conditions as the page but no limit: 21 matches at 10 per page make 3 pages.
  const total = records.count('clients', where, search)
  return {
    recipients: rows.map(withSource),
    total_count: total,
    total_page: Math.max(1, Math.ceil(total / limit)),
  }
}

function shortList({ records, input }: Call): Row {
  const data = records.query(
    `select id, name, number, type, customer_type, sub_type, target from clients
     where ?1 = '' or type = ?1 order by name, id`,
    [input.type ?? ''],
  )
  return { data }
}

/** Counts each client once: by category, or by eligibility in the category 일반. */
function counts({ records }: Call): Row {
  const names: Record<string, string> = {
    '급여 일반': 'general_cnt',
    '급여 기초': 'basic_cnt',
    '급여 감경': 'discount_cnt',
    '급여 의료급여': 'medical_cnt',
    '비급여 일반': 'non_benefit_general_cnt',
    '비급여 차상위': 'non_benefit_chasangwi_cnt',
    '비급여 기초': 'non_benefit_basic_cnt',
    '비급여 산소': 'non_benefit_oxygen_cnt',
    '비급여 의료급여': 'non_benefit_medical_cnt',
    '비급여 보장구': 'non_benefit_assistance_cnt',
    '비급여 당뇨': 'non_benefit_diabetes_cnt',
  }
  // Starting from zero keeps every counter in the reply, even one without clients.
  const data: Row = Object.fromEntries(Object.values(names).map((name) => [name, 0]))
  const groups = records.query('select type, classes, count(*) as count from clients group by type, classes')
  for (const { type, classes, count } of groups) {
    // The first word of `classes` decides: 산소 and 산소 기초 are separate groups, but both add to
    // `non_benefit_oxygen_cnt`. A combination that `names` lacks is not counted.
    const name = names[`${type} ${classes.split(' ')[0]}`]
    if (name) data[name] += count
  }
  return { data }
}

function clientFields(call: Call): Row {
  // `phone` is another name for `phone1` and gives way to it if both are filled.
  const { phone, ...fields } = writableFields(call, 'clients')
  return phone && !fields.phone1 ? { ...fields, phone1: phone } : fields
}

function register(call: Call): Row {
  const fields = clientFields(call)
  if (!String(fields.name ?? '').trim()) {
    refuse(400, '필수 항목을 입력해주세요.', { missingFields: { name: '고객명' } })
  }
  if (registered(call.records, fields)) refuse(400, '이미 존재하는 고객입니다.')
  return { data: addClient(call.records, fields), message: '고객이 등록되었습니다.' }
}

/**
 * `change` compares the fault with this very text to answer 404 instead of 400.
 */
const NOT_FOUND = '고객을 찾을 수 없습니다.'

/** Error text for a change; "" if it is valid. */
function faultOfChange(records: Records, id: unknown, fields: Row): string {
  const before = records.get('clients', id)
  if (!before) return NOT_FOUND
  // A change may hold only some fields, so the stored ones complete it before the check.
  const { name, number } = { ...before, ...fields }
  if (!String(name ?? '').trim()) return '고객명을 입력해주세요.'
  // New spaces in the name or hyphens in the number are no renaming: 500101-1000001 and
  // 5001011000001 have equal digits. Without a renaming the duplicate check is skipped, so a
  // client who already has a double can still be edited.
  const isRenamed = withoutSpaces(name) !== before.plain_name || digitsOf(number) !== before.digits
  return isRenamed && registered(records, { name, number }, id) ? '이미 존재하는 고객입니다.' : ''
}

function change(call: Call): Row {
  // `num` says which client to change and must not be stored as a field.
  const fields = without(clientFields(call), 'num')
  const fault = faultOfChange(call.records, call.input.num, fields)
  if (fault) refuse(fault === NOT_FOUND ? 404 : 400, fault)
  const client = changeClient(call.records, call.input.num, fields)
  return { data: client, message: '고객 정보가 수정되었습니다.' }
}

/** Stores the valid changes of the grid editor and returns the others. */
function changeMany({ records, input }: Call): Row {
  const failedRows: Row[] = []
  const rows: Row[] = Array.isArray(input.recipients) ? input.recipients : []
  // Rows are checked and stored one by one, so each check comes after the earlier changes.
  for (const { num, ...fields } of rows) {
    const error = faultOfChange(records, num, fields)
    if (error) failedRows.push({ num, name: fields.name, error })
    else changeClient(records, num, fields)
  }
  return { message: `${rows.length - failedRows.length}명의 고객 정보가 수정되었습니다.`, failedRows }
}

function changeClass({ records, input }: Call): Row {
  const { recipient_ids = [], target, customer_type, sub_type } = input
  // An empty choice is dropped and leaves the stored value as it is.
  const fields = Object.fromEntries(
    Object.entries({ target, customer_type, sub_type }).filter(([, value]) => value),
  )
  // `filter` makes the changes as it goes; an id for which `changeClient` returns nothing is not
  // counted.
  const changed = (recipient_ids as unknown[]).filter((id) => changeClient(records, id, fields))
  return { message: `${changed.length}명의 대상이 변경되었습니다.`, affectedRows: changed.length }
}

function remove({ records, input }: Call): Row {
  removeClients(records, [records.get('clients', input.recipient_id) ?? refuse(404, NOT_FOUND)])
  return { message: '고객이 삭제되었습니다.' }
}

function removeNonBenefit({ records }: Call): Row {
  const clients = records.list('clients', { type: '비급여' })
  removeClients(records, clients)
  return { message: `비급여 고객 ${clients.length}명이 삭제되었습니다.` }
}

/** Checks whether a customer is registered, and registers a new one. */
function checkAndRegister(call: Call): Row {
  const { records, input } = call
  const name = String(input.name ?? '').trim()
  if (!name) refuse(400, '고객명을 입력해주세요.')
  const { same, unclear } = findClient(records, input)
  // Ends before anything is written, both for a mere check and for a registered customer.
  if (input.check_only || same) return { exists: Boolean(same) }
  // A name alone could be the registered namesake.
  if (unclear.length && !wholeNumber(input.number) && !digitsOf(input.phone1 ?? input.phone))
    return { exists: false }
  addClient(records, clientFields(call))
  return { exists: false, message: '고객이 등록되었습니다.' }
}

function search({ records, input }: Call): Row {
  const where = { name: input.name || undefined, digits: digitsOf(input.number) || undefined }
  // Without a name or number the answer is empty instead of the whole table.
  return { data: input.name || input.number ? records.list('clients', where) : [] }
}

/** Orders with a running rental or supply. */
const runningOrders = (records: Records, client: Row): Row[] =>
  ordersOf(records, client, { delivery_status: [1, 2, 5], deleted_at: null, kind: { not: 'normal' } }).map(
    ({ num, rental_type, orderdate }) => ({ num, rental_type, orderdate }),
  )

/** Clients for an automatic transfer, with their running orders. */
function brief({ records, input }: Call): Row {
  const size = 30
  // One row more than needed is read to learn whether another page follows: 31 rows mean
  // `hasMore`, and 30 are sent. The extra one is cut off before orders are looked up.
  const rows = records.list(
    'clients',
    { type: '비급여' },
    {
      search: { text: input.search, in: ['name', 'phone1', 'phone2'] },
      sort: 'name, id',
      limit: size + 1,
      offset: Number(input.offset) || 0,
    },
  )
  const data = rows
    .slice(0, size)
    .map((client) => ({ ...briefOf(client), orders: runningOrders(records, client) }))
  return { data, hasMore: rows.length > size }
}

export const clientRoutes: Route[] = [
  { on: 'GET /getClients/:companykey', run: list },
  { on: 'GET /getClientsLite/:companykey', run: shortList },
  { on: 'GET /getClientStats/:companykey', run: counts },
  { on: 'GET /getClientsPrescriptionInfo/:companykey', run: prescriptionInfo },
  { on: 'POST /registerRecipient', run: register },
  { on: 'PUT /updateRecipient', run: change },
  { on: 'PUT /bulkUpdateRecipients', required: ['recipients[]'], run: changeMany },
  { on: 'PUT /bulkUpdateTarget', required: ['recipientIds[]'], run: changeClass },
  { on: 'DELETE /deleteRecipient', run: remove },
  { on: 'DELETE /bulkDeleteNonBenefitRecipients', run: removeNonBenefit, for: 'administrators' },
  { on: 'POST /checkAndRegisterRecipient', run: checkAndRegister },
  { on: 'GET /searchRecipients', run: search },
  { on: 'GET /searchRecipientsBrief', run: brief },
  ...clientsFromOrdersRoutes,
  ...clientWorkbookRoutes,
]
