// How long a one-page PDF takes, against the browser's own printing call.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'esbuild'

const root = join(import.meta.dirname, '../..')

/** Answers a row with what was measured, the milliseconds it took, and the most it may take. */
export async function benchDocuments() {
  const outfile = join(root, 'dist/bench/documents.js')
  await build({
    entryPoints: [join(root, 'main/documents/testing/measure-pdf.ts')],
    outfile,
    bundle: true,
    packages: 'external',
    alias: { '@bridge': join(root, 'bridge') },
    platform: 'node',
    format: 'esm',
    target: 'node20',
    logLevel: 'warning',
  })
  const { measurePdf } = await import(pathToFileURL(outfile).href)
  const { took, own } = await measurePdf()
  const name = `PDF 한 쪽 (브라우저만 ${Math.round(own)}ms)`
  return [{ name, took: Math.round(took), limit: Math.round(1.5 * own) }]
}

if (process.argv[1] === import.meta.filename) {
  const rows = await benchDocuments()
  console.table(rows)
  process.exitCode = rows.some(({ took, limit }) => took > limit) ? 1 : 0
}
