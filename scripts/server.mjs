// `npm run server` starts only the mock server. Environment: PORT, DATA_DIR, and RECORDS for the demo records of a new data
// folder ("few", "year" or "large").
import { join } from 'node:path'
import { load } from './load.mjs'
import { prepare } from './prepare.mjs'

await prepare()
const root = join(import.meta.dirname, '..')
const { startServer } = await load('server/index.ts')
const server = await startServer({
  port: Number(process.env.PORT ?? 4100),
  dataDir: process.env.DATA_DIR ?? join(root, 'data/server'),
  records: process.env.RECORDS,
})
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.once(signal, async () => {
    await server.close()
    process.exit(0)
  })
}
