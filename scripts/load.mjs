/*
 * Lets scripts in plain Node use the exports of the program's TypeScript, while npm packages and
 * modules in scripts stay imports that resolve at run time.
 */
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'

const root = join(import.meta.dirname, '..')

/** Bundles a TypeScript module of the project and imports it. */
export async function load(path) {
  const { build } = await import('esbuild')
  // For example, e2e/program.ts becomes dist/scripts/program.mjs.
  const outfile = join(root, 'dist/scripts', `${basename(path, '.ts')}.mjs`)
  await build({
    entryPoints: [join(root, path)],
    outfile,
    bundle: true,
    packages: 'external',
    external: [join(root, 'scripts/*')],
    alias: { '@bridge': join(root, 'bridge') },
    platform: 'node',
    format: 'esm',
    target: 'node20',
    sourcemap: true,
    logLevel: 'warning',
  })
  return import(pathToFileURL(outfile).href)
}
