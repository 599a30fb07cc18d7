// What a page of the order list costs in a company with 20,000 orders, against its SQL alone.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'esbuild'

const root = join(import.meta.dirname, '../..')

/** Answers a row for each way of asking: what was measured, the milliseconds it took, and the most it may take. */
export async function benchOrderList() {
  const outfile = join(root, 'dist/bench/order-list.js')
  await build({
    entryPoints: [join(root, 'server/testing/measure-order-list.ts')],
    outfile,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    target: 'node20',
    logLevel: 'warning',
  })
  const { measureOrderList } = await import(pathToFileURL(outfile).href)
  const round = (time) => Math.round(time * 10) / 10
  return (await measureOrderList()).map(({ name, took, sql, request }) => ({
    name: `주문 목록: ${name} (SQL ${round(sql)}ms)`,
    took: round(took),
    // Three times the query, beside what every request costs.
    limit: round(3 * sql + request),
  }))
}

if (process.argv[1] === import.meta.filename) {
  const rows = await benchOrderList()
  console.table(rows)
  process.exitCode = rows.some(({ took, limit }) => took > limit) ? 1 : 0
}
