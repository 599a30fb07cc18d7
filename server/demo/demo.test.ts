/*
 * Starts servers with a faked clock on temporary folders and questions the demo records that they
 * create. Two lists of SQL do most of the work: one must find nothing, the other must find at
 * least a given number of rows. Both run against servers started at several awkward moments,
 * because the records are laid out relative to the time of the start. The remaining tests share
 * one server started at `MONDAY` and look at resident numbers, attached files and repeatability.
 * Servers stay open until the end, when they are closed and their folders removed.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { startServer, type RunningServer } from '..'
import { dayText, OPERATOR, type Records, type Row } from '../engine'

/**
 * `startAt` adds to both lists and the clean-up at the end goes through them. A full run fills
 * them with six entries: the shared server, one for each of the four moments, and one for the test
 * of repeatability.
 */
const folders: string[] = []
const servers: RunningServer[] = []

/** Starts a server whose demo records are created at that moment. */
async function startAt(now: string): Promise<RunningServer> {
  // A clock that is already faked would keep the earlier time.
  vi.useRealTimers()
  // Only `Date` is faked and it stands still at `now`. Timers stay real, because the server and
  // the requests to it would hang if their timeouts never fired.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) })
  // A new folder for each start means that the server finds no earlier data and has to create the
  // demo records.
  const dataDir = mkdtempSync(join(tmpdir(), 'demo-'))
  const server = await startServer({ dataDir, quiet: true, records: 'year' })
  folders.push(dataDir)
  servers.push(server)
  return server
}

/**
 * In Korea, nine hours ahead of UTC, this is 15:00. The moments further down need the same
 * conversion: 14:59 UTC on 29 February 2028 is 23:59 there, and 15:01 UTC on 2 May 2026 is already
 * 00:01 on Sunday, 3 May.
 */
const MONDAY = '2026-10-12T06:00:00Z'
let server: RunningServer
/**
 * Reads from the shared server as company 43. `server` is looked up at the time of the call, so
 * `query` may be defined before the server runs, but must not be called outside a test or a later
 * hook.
 */
const query = (sql: string, ...values: unknown[]): Row[] => server.as(43).records.query(sql, values)

// `void` drops the value of the assignment, so the hook resolves to undefined. Vitest would treat
// a function returned from here as a clean-up step.
beforeAll(async () => void (server = await startAt(MONDAY)))
// The servers are closed before their folders go, so that none loses files that it still has open.
// The real clock comes back first, as closing should not depend on a time that stands still.
afterAll(async () => {
  vi.useRealTimers()
  for (const running of servers) await running.close()
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

/** Each query finds contradictory records, so it must return none. ?1 is today. */
const contradictions: [string, string][] = [
  [
    'the stock log does not add up to the stock',
    `select item.num, item.name3, item.all_quantity, total(json_extract(log.rest, '$.quantity_change')) as logged
     from stock_items item left join stock_logs log on log.item = item.num
     group by item.num having item.all_quantity <> logged`,
  ],
  [
    'a rented unit without a running order that holds it',
    `select unit.oxy_number from oxygen_devices unit where unit.oxy_status = '1' and not exists (
       select 1 from orders join order_lines line on line.order_id = orders.num
       where orders.num = unit.order_id and orders.deleted_at is null and orders.is_canceled = 0 and line.quantity > 0
         and json_extract(orders.rest, '$.return_date') is null
         and json_extract(line.rest, '$.options.bcode[0]') = unit.oxy_number)`,
  ],
  [
    'an order that holds a unit which is free or with somebody else',
    `select orders.num from orders join order_lines line on line.order_id = orders.num
     join oxygen_devices unit on unit.companykey = orders.companykey
       and unit.oxy_number = json_extract(line.rest, '$.options.bcode[0]')
     where line.quantity > 0 and orders.deleted_at is null and orders.is_canceled = 0 and unit.order_id is not orders.num`,
  ],
  [
    'a unit whose state contradicts its last event',
    `select unit.oxy_number from oxygen_devices unit join oxygen_history event on event.num = (
       select max(num) from oxygen_history where oxy_number = unit.oxy_number and companykey = unit.companykey
         and json_extract(rest, '$.history_type') not in ('점검', '중지'))
     where json_extract(event.rest, '$.history_type') <> '교체'
       and (unit.oxy_status = '1') <> (json_extract(event.rest, '$.history_type') in ('대여', '재개'))`,
  ],
  [
    'goods that leave the store when a customer sends them back',
    `select id from stock_logs where json_extract(rest, '$.change_reason') = '반품'
       and json_extract(rest, '$.quantity_change') < 0`,
  ],
  [
    'an electricity discount that names a claim of another order, or no product, kind or period',
    `select target.num from electric_discounts target left join oxygen_claims claim
       on claim.num = json_extract(target.rest, '$.oxygen_id')
     where claim.order_id <> target.order_id or json_extract(target.rest, '$.product_name') is null
       or json_extract(target.rest, '$.rental_type') is null or json_extract(target.rest, '$.rental_end') is null`,
  ],
  [
    'a cash receipt that lacks what its window shows',
    `select id from e_documents where kind = 'cashbill' and (select count(*) from json_each(rest, '$.record')
       where key in ('mgtKey', 'confirmNum', 'tradeDT', 'tradeDate', 'totalAmount', 'supplyCost', 'tax', 'tradeType',
         'tradeUsage', 'tradeOpt', 'taxationType', 'franchiseCorpNum', 'identityNum') and value <> '') < 13`,
  ],
  [
    'a member whose account is drawn twice in a month',
    'select member_id from cms_withdrawals group by companykey, member_id, substr(withdraw_date, 1, 6) having count(*) > 1',
  ],
  [
    'a bank account that was overdrawn',
    `select id from bank_transactions where cast(json_extract(rest, '$.Balance') as integer) < 0`,
  ],
  ['a payment without an amount', 'select id from order_payments where coalesce(payment_amount, 0) <= 0'],
  [
    'a bank transaction with a wrong balance',
    `select id from (select id, json_extract(rest, '$.Balance') as balance,
       json_extract(rest, '$.Deposit') - json_extract(rest, '$.Withdraw') as amount,
       lag(json_extract(rest, '$.Balance')) over (partition by companykey, BankAccountNum order by TransDT, id) as before
       from bank_transactions) where balance - before <> amount`,
  ],
  [
    'an order whose memo is not the newest of its thread',
    `select orders.num from orders join order_memos memo on memo.num =
       (select max(num) from order_memos where order_id = orders.num)
     where orders.comment <> json_extract(memo.rest, '$.text')`,
  ],
  [
    'an oxygen claim after the units came back, or without an order',
    `select claim.num from oxygen_claims claim left join orders on orders.num = claim.order_id
     where orders.num is null or coalesce(json_extract(claim.rest, '$.home_start_date'),
       json_extract(claim.rest, '$.mobile_start_date')) > json_extract(orders.rest, '$.return_date')`,
  ],
  [
    'an order without lines',
    `select num from orders where not exists (select 1 from order_lines where order_id = orders.num)`,
  ],
  [
    'an oxygen claim for a unit that is not named, or that came back before the other one',
    `select claim.num from oxygen_claims claim join json_each('["home", "mobile"]') side
       on json_extract(claim.rest, '$.' || side.value || '_start_date') <> ''
     left join partial_collections early on early.order_id = claim.order_id
       and json_extract(early.rest, '$.oxy_number') = json_extract(claim.rest, '$.' || side.value || '_oxygen_number')
     where coalesce(json_extract(claim.rest, '$.' || side.value || '_oxygen_number'), '') = ''
       or json_extract(claim.rest, '$.' || side.value || '_start_date') > json_extract(early.rest, '$.return_date')`,
  ],
  [
    'a portable unit for which the insurer has paid another amount than was invoiced',
    `select claim.num from oxygen_claims claim join insurer_rows row
       on substr(json_extract(row.rest, '$.patient_number'), 1, 6) = substr(claim.digits, 1, 6)
       and json_extract(row.rest, '$.patient_name') = claim.name
       and json_extract(row.rest, '$.benefit_type') like '%휴대용%'
       and json_extract(row.rest, '$.start_date') = json_extract(claim.rest, '$.mobile_start_date')
       and json_extract(row.rest, '$.claim_status') = '지급처리'
     where json_extract(claim.rest, '$.receipt_type') = '휴대용'
       and json_extract(row.rest, '$.amount') <> json_extract(claim.rest, '$.tax_invoice_amount')`,
  ],
  [
    'a stored deposit that is not in the bank log, or with another amount',
    `select claim.num from assistance_claims claim left join bank_transactions row
       on row.TransRefKey = json_extract(claim.rest, '$.deposit_ref_key')
     where json_extract(claim.rest, '$.deposit_date') is not null
       and json_extract(row.rest, '$.Deposit') is not json_extract(claim.rest, '$.claim_amount')`,
  ],
  [
    'anything that happens after today',
    `select 'orders' from orders where orderdate > ?1 union select 'stock' from stock_logs where substr(created_at, 1, 10) > ?1
     union select 'units' from oxygen_history where substr(created_at, 1, 10) > ?1
     union select 'bank' from bank_transactions where TransDT > replace(?1, '-', '') || '99'`,
  ],
]

/**
 * The values are put straight into the SQL text. That works because callers pass fixed words from
 * this file; one with a single quote would break the statement.
 */
const claimsAt = (status: string, type: string) =>
  `select 1 from oxygen_claims where status = '${status}' and json_extract(rest, '$.patient_type') = '${type}'`
/**
 * For fields that have no column of their own and are kept in the JSON of `rest`.
 */
const having = (table: string, field: string, value: string) =>
  `select 1 from ${table} where json_extract(rest, '$.${field}') = '${value}'`

/**
 * An unfinished query: it ends with the due day, and its two users append a comparison with today,
 * which applies to that last term alone. The due day is stored without hyphens, so they turn
 * 2026-10-12 into 20261012 first. An account that is due today still counts as unpaid and expires
 * tomorrow.
 */
const openAccount = `select 1 from virtual_accounts where REGDT is null and RESULTCD = 'D000'
  and json_extract(rest, '$.RCPENDDT')`

/** Both companies that use virtual accounts have one in each state. */
const accounts: [string, number, string][] = [
  ['accounts that wait for the bank', 1, 'select 1 from virtual_accounts where RESULTCD is null'],
  ['accounts that the bank refused', 1, `select 1 from virtual_accounts where RESULTCD <> 'D000'`],
  ['paid accounts', 1, 'select 1 from virtual_accounts where REGDT is not null'],
  ['unpaid accounts', 1, `${openAccount} >= replace(?1, '-', '')`],
  ['expired accounts', 1, `${openAccount} < replace(?1, '-', '')`],
]

/** Records that the screens of the main company need, with their minimum number. ?1 is today. */
const shown: [string, number, string][] = [
  ['orders of today', 8, 'select 1 from orders where orderdate = ?1'],
  ['deliveries ahead', 5, `select 1 from orders where json_extract(rest, '$.delivery_date') > ?1`],
  ['namesakes', 6, `select 1 from clients where name = '김영수'`],
  ['used up items', 2, 'select 1 from stock_items where all_quantity <= 0'],
  ['scarce items', 2, 'select 1 from stock_items where all_quantity > 0 and all_quantity < safety'],
  ['items at their safety stock', 1, 'select 1 from stock_items where all_quantity = safety and safety > 0'],
  ['orders in the trash', 2, 'select 1 from orders where deleted_at is not null'],
  ...['oxygen', 'diabetes', 'assistance', 'rental', 'normal'].map((kind): [string, number, string] => [
    `orders of the kind ${kind}`,
    20,
    `select 1 from orders where kind = '${kind}'`,
  ]),
  ...[1, 2, 3, 4, 5, 6].map((status): [string, number, string] => [
    `orders with the delivery status ${status}`,
    1,
    `select 1 from orders where delivery_status = ${status}`,
  ]),
  ...['미청구', '정보입력중', '서류준비중', '청구진행중', '청구완료', '반려'].map(
    (status): [string, number, string] => [
      `orders that read ${status}`,
      1,
      `select 1 from orders where claim_display_status = '${status}'`,
    ],
  ),
  ...['청구정보저장', '환자등록', '위임내역등록', '청구등록', '청구완료'].map(
    (status): [string, number, string] => [`claims at ${status}`, 1, claimsAt(status, '일반')],
  ),
  ...['서류준비', '서류전송', '청구완료'].map((status): [string, number, string] => [
    `claims of basic recipients at ${status}`,
    1,
    claimsAt(status, '기초'),
  ]),
  ...['청구정보저장', '환자등록', '위임내역등록', '청구등록', '청구완료', '서류준비', '서류전송'].map(
    (status): [string, number, string] => [
      `diabetes claims at ${status}`,
      1,
      `select 1 from diabetes_claims where status = '${status}'`,
    ],
  ),
  ...['청구정보저장', '청구등록', '청구완료'].map((status): [string, number, string] => [
    `claims for devices at ${status}`,
    1,
    `select 1 from assistance_claims where status = '${status}'`,
  ]),
  ['hearing aids', 1, `select 1 from assistance_claims where json_extract(rest, '$.device_lr') = '좌'`],
  ['batteries', 2, 'select 1 from batteries'],
  ...['oxygen', 'diabetes'].map((kind): [string, number, string] => [
    `failures of ${kind} claims`,
    1,
    `select 1 from automation_failures where claim_type = '${kind}'`,
  ]),
  ...['지급처리', '승인', '반려', '지급불가'].map((status): [string, number, string] => [
    `${status} at the insurer`,
    1,
    having('insurer_rows', 'claim_status', status),
  ]),
  ['claims in folders', 5, `select 1 from claim_groups where group_type = 'folder'`],
  ...['taxinvoice', 'cashbill', 'statement'].map((kind): [string, number, string] => [
    `documents of the kind ${kind}`,
    3,
    `select 1 from e_documents where kind = '${kind}'`,
  ]),
  ['documents of today', 1, 'select 1 from e_documents where day = ?1'],
  ['cancelled documents', 1, `select 1 from e_documents where state = 'cancelled'`],
  [
    'second invoices',
    5,
    `select 1 from oxygen_claims where json_extract(rest, '$.tax_invoice2') is not null`,
  ],
  ...['success', 'failed'].map((status): [string, number, string] => [
    `notices to patients: ${status}`,
    1,
    `select 1 from prescription_notices where status = '${status}'`,
  ]),
  [
    'expired prescriptions',
    1,
    `select 1 from orders where kind = 'oxygen' and rental_status = 0 and oxygen_end < ?1`,
  ],
  ['fax numbers', 5, 'select 1 from fax_addresses'],
  ['first consultations', 10, 'select 1 from intake_records'],
  ['filled inspection sheets', 5, 'select 1 from inspection_sheets'],
  [
    'recipients who are not on the list yet',
    1,
    `select 1 from clients where customer_type = '산소' and sub_type = '기초' and id not in (select client_id from basic_recipients where ended = 0)`,
  ],
  ['care cards', 5, 'select 1 from care_cards'],
  ['signatures', 5, 'select 1 from patient_signatures'],
  ['checks of returned units', 1, having('retrieval_inspections', 'judgment', '합격')],
  ...[0, 1, 2, 3].map((status): [string, number, string] => [
    `members at state ${status}`,
    1,
    `select 1 from cms_members where status = ${status}`,
  ]),
  ['withdrawals ahead', 1, 'select 1 from cms_withdrawals where status = 0'],
  ['failed withdrawals', 1, 'select 1 from cms_withdrawals where status = 2'],
  ...[0, 1, 2, 3, 4].flatMap((step): [string, number, string][] => [
    [`returns at step ${step}`, 1, `select 1 from sale_returns where return_status = ${step}`],
    [`repairs at step ${step}`, 1, `select 1 from after_service_orders where as_status = ${step}`],
  ]),
  ...['납부', '미납', '대기'].map((status): [string, number, string] => [
    `payments ${status}`,
    3,
    `select 1 from order_payments where payment_status = '${status}'`,
  ]),
  ['suspended therapies', 2, having('claim_suspensions', 'action', '중지')],
  ['open rejections', 1, 'select 1 from claim_rejections where resolved = 0'],
  [
    'renewed prescriptions',
    3,
    `select 1 from oxygen_claims
     where json_extract(rest, '$.renewal_home') = 1 or json_extract(rest, '$.renewal_mobile') = 1`,
  ],
  ['collected devices of running orders', 3, 'select 1 from partial_collections'],
  ['extended rentals', 20, `select 1 from rental_history where type = '연장'`],
  [
    'expired rentals',
    1,
    `select 1 from orders where kind = 'rental' and rental_status = 0 and period_end < ?1`,
  ],
  ...accounts,
]

// A normal day, the last day of a year, the last minute of a leap day, and the first minute of a Sunday.
describe.each([MONDAY, '2026-12-31T03:00:00Z', '2028-02-29T14:59:00Z', '2026-05-02T15:01:00Z'])(
  'the demo company created at %s',
  (now) => {
    // Hides the shared `server` within this block, so each moment is tested on its own records.
    // The helper `query` still reads the shared one and is therefore not used here.
    let server: RunningServer
    // Today is bound only where the query mentions it, since SQLite does not accept a value for a
    // parameter that the statement lacks. One value is enough even if `?1` occurs several times,
    // because the number refers to the same parameter.
    const found = (records: Records, sql: string) =>
      records.query(sql, sql.includes('?1') ? [dayText(new Date(now))] : [])
    beforeAll(async () => void (server = await startAt(now)))

    test('has no contradictory records', () => {
      // `allRecords` is not limited to one company, which is why queries that match by unit
      // number, account or member also compare or group by `companykey`. Without it, equal numbers
      // in two companies would look like a contradiction.
      const { allRecords } = server.as(43)
      // A comparison with null does not count as a hit in SQL. The first transaction of an account
      // has no balance before it and so is not reported. The stock query avoids the same effect
      // with `total`, which gives 0 for an item without a log, so that stock of unknown origin
      // does show up.
      const wrong = contradictions.map(([name, sql]) => [name, found(allRecords, sql)])
      // Comparing the remaining pairs with an empty list, instead of counting them, makes a
      // failure print the description together with the rows at fault.
      expect(wrong.filter(([, rows]) => rows.length)).toEqual([])
    })

    test('has records in every state that screens show', () => {
      // Returns the names of the entries that have too few rows. With a minimum of 8 orders of
      // today, 7 rows put the name on the list and 8 do not. Here the records are those of a
      // single company, so another one cannot fill a gap.
      const missing = (company: number, wanted: typeof shown) =>
        wanted
          .filter(([, least, sql]) => found(server.as(company).records, sql).length < least)
          .map(([name]) => name)
      expect(missing(43, shown)).toEqual([])
      // The operator needs only the virtual accounts. The main company is tested for them as well,
      // because `shown` ends with the same list.
      expect(missing(OPERATOR, accounts)).toEqual([])
    })
  },
)

test('no resident number is real: all fail their check digit', () => {
  // The length keeps resident numbers and leaves out the care certificate numbers of long-term
  // care clients, which have only 10 digits.
  const numbers = query(`select digits from clients where length(digits) = 13`).map(({ digits }) => digits)
  const isValid = (digits: string) => {
    // The weights run from 2 to 9 and start again: the first eight digits get 2 to 9, the last
    // four 2 to 5. The thirteenth digit is not part of the sum.
    const sum = [...digits.slice(0, 12)].reduce(
      (total, digit, index) => total + +digit * ((index % 8) + 2),
      0,
    )
    // A sum of 123 leaves 2 when divided by 11, so the check digit would be 9. The outer remainder
    // handles the two results with two digits: 10 becomes 0 and 11 becomes 1.
    return (11 - (sum % 11)) % 10 === +digits[12]
  }
  // Without this line the next one would also pass if the query found no numbers at all.
  expect(numbers.length).toBeGreaterThan(100)
  expect(numbers.filter(isValid)).toEqual([])
})

test('attached documents are drawn on demand and can be opened', async () => {
  const { files } = server.as(43)
  // Gives the order to which a file belongs. The name is compared from its end, so text in front
  // of it does not matter. If no file fits, `[0]` is undefined and the test stops with an error.
  const ownerOf = (name: string) =>
    query(`select owner from files where companykey = 43 and name like '%${name}'`)[0].owner
  const documents = files.list('order', ['진료기록 10쪽.pdf', '신분증.png'].map(ownerOf))
  for (const { name, url, size, type } of documents) {
    const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer())
    // The list states the size before the file has been fetched, so what is drawn on request must
    // have exactly that length.
    expect(bytes.length).toBe(size)
    // A PNG starts with one byte that is not text, followed by these three letters, hence the
    // range from 1 to 4. Other files are read as PDF, and the one whose name promises 10 pages
    // must have them.
    if (type === 'image/png') expect(Buffer.from(bytes).toString('latin1', 1, 4)).toBe('PNG')
    else if (name.includes('10쪽')) expect((await PDFDocument.load(bytes)).getPageCount()).toBe(10)
    else expect((await PDFDocument.load(bytes)).getPageCount()).toBeGreaterThan(0)
  }
})

test('the demo company is the same at every first start', async () => {
  // Sorted by number, because SQL guarantees no order otherwise and the comparison depends on it.
  const orders = (one: RunningServer) =>
    one
      .as(43)
      .records.query('select num, name, orderdate, product_names, total_amount from orders order by num')
  // The second server starts at the same moment but in its own empty folder. Its orders can only
  // match if every random draw repeats, so chance that does not start from the same state would
  // show up here as different names, days or amounts.
  expect(orders(await startAt(MONDAY))).toEqual(orders(server))
})
