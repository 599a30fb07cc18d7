/*
 * Stores the claim rows and monthly amounts read from the insurer and also plays the insurer's
 * site that returns them. Rows deleted here move to `insurer_file`, so the site can still return
 * them; when they are saved again, that copy is dropped so that no row appears twice. Requests
 * from a company's users work on `records`, while the site has no login and searches `allRecords`
 * by the company that the certificate belongs to.
 */
import {
  dayText,
  refuse,
  timeText,
  type Call,
  type Records,
  type Route,
  type Row,
  type Where,
  without,
} from '../engine'
import { received } from './received'

/** By tab name in requests: the stored name, and the list in the request that contains its rows. */
const tabs: Record<string, { tab: string; list: string }> = {
  'claim-list': { tab: 'delegation', list: 'claimData2' },
  oxygen: { tab: 'oxygen', list: 'claimData' },
  diabetes: { tab: 'diabetes', list: 'claimData' },
  prosthetic: { tab: 'assistance', list: 'claimData3' },
}

const plain = (row: Row) => without(row, 'tab', 'companykey', 'created_at', 'updated_at')
const stored = (records: Records, where: Where) => records.list('insurer_rows', where).map(plain)

/** Deletes rows here. The insurer's site still returns them from `insurer_file`. */
function deleteHere(records: Records, table: string, tab: string): void {
  // Amounts have no tab of their own, so the whole table is moved and filed under the given name.
  const where: Where = table === 'insurer_rows' ? { tab } : {}
  for (const row of records.list(table, where))
    records.add('insurer_file', { ...without(plain(row), 'id'), tab })
  records.remove(table, where)
}
/** Rows that were read from the site again are no longer needed in `insurer_file`. */
function dropFromFile(records: Records, tab: string, isHere: (row: Row) => boolean): void {
  const found = records.list('insurer_file', { tab }).filter(isHere)
  records.remove('insurer_file', { id: found.map((row) => row.id) })
}

/** Rows have the insurer's column names or ours. */
const dayOf = (row: Row) =>
  String(row.claim_date || row['접수일자'] || row['접수입력일자'] || '')
    .replace(/\D/g, '')
    .slice(0, 8)

/** Replaces the stored rows of the same period. An empty list empties the tab. */
function save(call: Call): Row {
  // `sent` is used because the rows must keep the insurer's column names.
  const { targetTab, claimData = {} } = call.sent
  const { tab, list } = tabs[targetTab] ?? refuse(400, '알 수 없는 청구 구분입니다.')
  const rows: Row[] = claimData[list]
  if (!Array.isArray(rows)) refuse(400, '저장할 청구내역이 없습니다.')
  if (!rows.length) deleteHere(call.records, 'insurer_rows', tab)
  // Dates become eight digits, such as '20260104' for '2026.01.04', so sorting and comparing them
  // as text follows the calendar.
  const days = rows.map(dayOf).filter(Boolean).sort()
  // A stored row without a date is replaced by any save. If none of the new rows has a date, there
  // is no period and all stored rows of the tab are replaced.
  const isReplaced = (row: Row) =>
    !days.length || !dayOf(row) || (dayOf(row) >= days[0] && dayOf(row) <= days.at(-1)!)
  // Skipped for an empty list: it has no days, so `isReplaced` would match everything and erase
  // the rows that `deleteHere` has just filed.
  if (rows.length) dropFromFile(call.records, tab, isReplaced)
  const gone = call.records.list('insurer_rows', { tab }).filter(isReplaced)
  call.records.remove('insurer_rows', { id: gone.map((row) => row.id) })
  // Rows read from the site can carry the id of a deleted row, so it is removed and a new one is
  // given.
  const data = rows.map((row) => call.records.add('insurer_rows', { ...without(row, 'id'), tab }))
  call.records.save('insurer_crawls', { tab }, { at: timeText() })
  return { data, message: `${rows.length}건이 저장되었습니다.` }
}

function list(call: Call): Row {
  const claims = Object.fromEntries(
    Object.values(tabs).map(({ tab }) => [tab, stored(call.records, { tab })]),
  )
  return { data: { claims, total: Object.values(claims).flat().length } }
}

const lastCrawl = (tab: string) => (call: Call) => ({
  data: { lastCrawledAt: call.records.first('insurer_crawls', { tab })?.at ?? null },
})

const clear = (tab: string) => (call: Call) => {
  deleteHere(call.records, 'insurer_rows', tab)
  return { message: '삭제되었습니다.' }
}

function saveAmounts({ records, input }: Call): void {
  // Drops the filed amounts of the whole year, even if only some of its months are sent.
  dropFromFile(records, 'amounts', ({ year }) => year === Number(input.year))
  for (const { month, amount, count } of (input.monthly_amounts ?? []) as Row[]) {
    const key = { year: Number(input.year), month: Number(month) }
    records.save('insurer_amounts', key, { nhis_amount: amount, nhis_count: count, crawled_at: timeText() })
  }
}

/**
 * `one` may have the insurer's column names or ours, while `other` is built from a claim and has
 * only ours.
 */
const isSameClaim = (one: Row, other: Row) =>
  dayOf(one) === dayOf(other) &&
  (one.patient_name ?? one['수진자명']) === other.patient_name &&
  (one.start_date ?? one['사용시작일']) === other.start_date &&
  (one.benefit_type ?? one['요양비종류']) === other.benefit_type

/** Finds the company by its certificate. */
export function firmOf({ allRecords, input }: Call): Row {
  const { certificate_name: name, cert_password: password } = input
  // An empty name matches no company, not even one without a certificate.
  const firm = allRecords
    .list('companies')
    .find((company) => name && company.certificate_id === name && company.certificate_pw === password)
  return firm ?? refuse(403, '인증서 이름이나 비밀번호가 올바르지 않습니다.')
}

/** The insurer's site: all claims of the company whose certificate is given. */
function insurerSite(call: Call): Row {
  const { allRecords } = call
  const { num: companykey } = firmOf(call)
  // `allRecords` covers all companies, so each search for the site has to name the `companykey`.
  const deleted = (tab: string) => allRecords.list('insurer_file', { companykey, tab }).map(plain)
  /** Claims sent today that have not been read from the site yet. They are undecided. */
  const arrived = (known: Row[], { table, rowsOf }: (typeof received)[keyof typeof received]) =>
    allRecords
      .list(table, { companykey, status: '청구완료' })
      .filter((claim) => claim.claim_completed_at)
      .flatMap((claim) => rowsOf(claim).map(({ row }) => ({ ...row, claim_status: '지급의뢰' })))
      .filter((row: Row) => row.claim_date === dayText() && !known.some((one) => isSameClaim(one, row)))
  const lists = Object.values(tabs).map(({ tab }) => {
    // Deleted rows count as known, too. Otherwise a claim sent today and then deleted here would
    // be listed twice, once as filed and once as newly arrived.
    const known = [...stored(allRecords, { companykey, tab }), ...deleted(tab)]
    return [
      tab,
      tab in received ? [...arrived(known, received[tab as keyof typeof received]), ...known] : known,
    ]
  })
  const amounts = [...allRecords.list('insurer_amounts', { companykey }), ...deleted('amounts')]
  return { data: { ...Object.fromEntries(lists), amounts } }
}

export const insurerRowRoutes: Route[] = [
  { on: 'POST /saveCrawledClaims', required: ['targetTab', 'claimData'], run: save },
  { on: 'GET /getSavedClaims', run: list },
  { on: 'GET /getLastDelegationCrawlAt', run: lastCrawl('delegation') },
  { on: 'GET /getLastOxygenCrawlAt', run: lastCrawl('oxygen') },
  { on: 'DELETE /deleteAllDelegationClaims', run: clear('delegation') },
  { on: 'DELETE /deleteAllOxygenClaims', run: clear('oxygen') },
  { on: 'POST /saveMonthlyNhisAmount', required: ['year', 'monthlyAmounts[]'], run: saveAmounts },
  { on: 'GET /getMonthlyNhisAmount', list: 'insurer_amounts', matchBy: ['year'], sort: 'year, month' },
  {
    on: 'DELETE /deleteAllMonthlyNhisAmount',
    run: ({ records }) => deleteHere(records, 'insurer_amounts', 'amounts'),
  },
  { on: 'POST /insurer', run: insurerSite, for: 'everybody', site: true },
]
