import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PDFDocument } from 'pdf-lib'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer, type RunningServer } from '..'
import { dayText, type Row } from '../engine'

const folders: string[] = []
const servers: RunningServer[] = []

/** A server whose first start was at that moment. */
async function startAt(now: string): Promise<RunningServer> {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) })
  const dataDir = mkdtempSync(join(tmpdir(), 'demo-'))
  const server = await startServer({ dataDir, quiet: true, records: 'year' })
  folders.push(dataDir)
  servers.push(server)
  return server
}

const MONDAY = '2026-10-12T06:00:00Z'
let server: RunningServer
const query = (sql: string, ...values: unknown[]): Row[] => server.as(43).records.query(sql, values)

beforeAll(async () => void (server = await startAt(MONDAY)))
afterAll(async () => {
  vi.useRealTimers()
  for (const running of servers) await running.close()
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

/** Each finds what contradicts itself, so each must find nothing; ?1 is today. */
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
    'a unit whose last event says something else than its state',
    `select unit.oxy_number from oxygen_devices unit join oxygen_history event on event.num = (
       select max(num) from oxygen_history where oxy_number = unit.oxy_number and companykey = unit.companykey)
     where json_extract(event.rest, '$.history_type') <> '교체'
       and (unit.oxy_status = '1') <> (json_extract(event.rest, '$.history_type') in ('대여', '재개'))`,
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
    'a stored deposit that the bank does not know, or not in that height',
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

test.each(contradictions)('nothing contradicts itself: %s', (_, sql) => {
  expect(query(sql, ...(sql.includes('?1') ? ['2026-10-12'] : []))).toEqual([])
})

// Days in which months end, the company is closed, or the day has hardly begun.
test.each(['2028-02-29T14:59:00Z', '2026-05-02T15:01:00Z'])(
  'nor does it when it begins at %s',
  async (now) => {
    const other = await startAt(now)
    for (const [name, sql] of contradictions) {
      const found = other.as(43).records.query(sql, sql.includes('?1') ? [dayText()] : [])
      expect(found, name).toEqual([])
    }
  },
)

test.each([
  ['kind', ['assistance', 'diabetes', 'normal', 'oxygen', 'rental']],
  ['delivery_status', [1, 2, 3, 4, 5, 6]],
  ['claim_display_status', ['미청구', '반려', '서류준비중', '정보입력중', '청구완료', '청구진행중']],
])('orders of every %s, of all claims every stage', (column, values) => {
  const found = query(`select distinct ${column} as value from orders where companykey = 43 order by 1`)
  expect(found.map(({ value }) => value)).toEqual(values)
})

test.each([
  ['orders of today', 'select * from orders where companykey = 43 and orderdate = ?', 8],
  [
    'deliveries planned ahead',
    `select * from orders where companykey = 43 and json_extract(rest, '$.delivery_date') > ?`,
    5,
  ],
  ['namesakes', `select * from clients where companykey = 43 and name = '김영수' and ? <> ''`, 6],
  ['items that are used up', 'select * from stock_items where companykey = 43 and all_quantity <= 0 and ?', 2],
  ['returns', 'select * from sale_returns where companykey = 43 and ?', 5],
  ['repairs', 'select * from after_service_orders where companykey = 43 and ?', 5],
  ['orders in the trash', 'select * from orders where companykey = 43 and deleted_at is not null and ?', 2],
])('there are %s', (_, sql, least) => {
  expect(query(sql, '2026-10-12').length).toBeGreaterThanOrEqual(least)
})

test('nobody is real: every resident number fails its check digit', () => {
  const numbers = query(`select digits from clients where length(digits) = 13`).map(({ digits }) => digits)
  const isValid = (digits: string) => {
    const sum = [...digits.slice(0, 12)].reduce(
      (total, digit, index) => total + +digit * ((index % 8) + 2),
      0,
    )
    return (11 - (sum % 11)) % 10 === +digits[12]
  }
  expect(numbers.length).toBeGreaterThan(100)
  expect(numbers.filter(isValid)).toEqual([])
})

test('attached papers open', async () => {
  const { files } = server.as(43)
  const [order] = query(`select owner from files where companykey = 43 and name like '%처방전.pdf'`)
  const [paper] = files.list('order', order.owner).filter(({ type }) => type === 'application/pdf')
  const bytes = new Uint8Array(await (await fetch(paper.url)).arrayBuffer())
  expect(bytes.length).toBe(paper.size)
  expect((await PDFDocument.load(bytes)).getPageCount()).toBe(1)
})

test('the company is the same at every first start', async () => {
  const orders = (one: RunningServer) =>
    one
      .as(43)
      .records.query('select num, name, orderdate, product_names, total_amount from orders order by num')
  expect(orders(await startAt(MONDAY))).toEqual(orders(server))
})
