import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'esbuild'

const root = join(import.meta.dirname, '../..')

/** The program as its own tests start it, for measurements of its screens. */
export async function startProgram(options) {
  const outfile = join(root, 'dist/bench/program.mjs')
  await build({
    entryPoints: [join(root, 'e2e/program.ts')],
    outfile,
    bundle: true,
    external: [join(root, 'scripts/*')],
    packages: 'external',
    platform: 'node',
    format: 'esm',
    logLevel: 'warning',
  })
  const { Program } = await import(pathToFileURL(outfile).href)
  return Program.start(options)
}

export const median = (numbers) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)]
