// `npm run server`: the stand-in central server by itself. PORT and DATA_DIR say where,
// RECORDS ("few", "year" or "large") what a new data folder begins with.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { prepare } from './prepare.mjs'

await prepare()
const { build } = await import('esbuild')
const root = join(import.meta.dirname, '..')
const outfile = join(root, 'dist/server/index.js')
await build({
  entryPoints: [join(root, 'server/index.ts')],
  outfile,
  bundle: true,
  packages: 'external',
  platform: 'node',
  format: 'esm',
  target: 'node20',
  sourcemap: true,
  logLevel: 'warning',
})

const { startServer } = await import(pathToFileURL(outfile).href)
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
