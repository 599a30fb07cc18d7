/*
 * Measures how long pages of the order list take on a temporary server with a large set of
 * records. For each entry in `pages`, it times the HTTP request and comparable SQL on the same
 * database file, and adds the time of one small request as a baseline. Comparing the three numbers
 * shows how much of a page's time is spent outside the database. The server and its data are
 * removed at the end.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startServer } from '..'
import { SqlFile } from '../engine/database'

/** Fastest of 50 runs in milliseconds, which other load on the machine affects least. */
async function timeOf(run: () => unknown): Promise<number> {
  let quickest = Infinity
  for (let round = 0; round < 50; round++) {
    const start = performance.now()
    await run()
    quickest = Math.min(quickest, performance.now() - start)
  }
  return quickest
}

/** Reads the whole response and discards it. */
const read = (url: string, headers: Record<string, string>) =>
  new Promise<void>((resolve, reject) => {
    get(url, { headers }, (reply) => {
      // The rejection settles the promise, so the later `resolve` has no effect.
      if (reply.statusCode !== 200) reject(new Error(`${url}: ${reply.statusCode}`))
      // Without resume() the body would stay unread and `end` would never come.
      reply.resume().on('end', resolve)
    }).on('error', reject)
  })

/** Typical requests, and the same queries in plain SQL. */
const pages: { name: string; query: Record<string, string>; where?: string; order?: string }[] = [
  { name: '전체 기간, 100건', query: { contentsSize: '100' } },
  { name: '산소 주문', query: { orderType: 'oxygen' }, where: "kind = 'oxygen'" },
  {
    name: '고객명 검색',
    query: { search: '김하늘' },
    where: "instr(searched, '김하늘') > 0",
  },
  { name: '배송주소 정렬', query: { sort_key: 'address', sort_dir: 'asc' }, order: 'address, num desc' },
]

export interface Measured {
  name: string
  /** Milliseconds until the response is complete. */
  took: number
  /** Milliseconds of the SQL alone. */
  sql: number
  /** Milliseconds of a minimal request. */
  request: number
}

/** Measures pages of the order list in a large company, over HTTP and as SQL alone. */
export async function measureOrderList(): Promise<Measured[]> {
  const dataDir = mkdtempSync(join(tmpdir(), 'order-list-'))
  const server = await startServer({ dataDir, quiet: true, records: 'large' })
  // Opens the file the running server uses, so both measurements see the same records.
  const file = new SqlFile(join(dataDir, 'records.db'))
  try {
    const login = await fetch(`${server.url}/api/login`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ id: 'admin', password: 'corvanta' }),
    })
    const headers = { Authorization: `Bearer ${(await login.json()).token}` }
    const ask = (path: string, query: Record<string, string> = {}) =>
      read(`${server.url}/api${path}?${new URLSearchParams(query)}`, headers)
    // Measured once and repeated in each result, because it does not depend on the page.
    const request = await timeOf(() => ask('/getSets'))
    const rows: Measured[] = []
    for (const { name, query, where = '1', order = 'orderdate desc, num desc' } of pages) {
      // The conditions must select the same orders as the request below, or the two times are not
      // comparable. The default `where` of 1 is true for each row.
      const found = `from orders where companykey = 43 and deleted_at is null
        and orderdate between '1999-01-01' and '2099-01-01' and ${where}`
      const size = query.contentsSize ?? '20'
      // One run covers three statements: the number of matches, the number of all orders and the
      // rows of the page.
      const sql = await timeOf(() => {
        file.all(`select count(*) ${found}`)
        file.all('select count(*) from orders where companykey = 43 and deleted_at is null')
        file.all(`select * ${found} order by ${order} limit ${size}`)
      })
      // The page's query is spread over this range, so its own contentsSize wins; otherwise both
      // sides use 20.
      const range = { sdate: '19990101', edate: '20990101', contentsSize: size }
      rows.push({ name, took: await timeOf(() => ask('/orders', { ...range, ...query })), sql, request })
    }
    return rows
  } finally {
    // Runs after a failed measurement too. The file and the server are closed before their
    // directory is deleted.
    file.close()
    await server.close()
    rmSync(dataDir, { recursive: true, force: true })
  }
}
