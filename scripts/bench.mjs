// `npm run bench [name ...]` runs the measurements in `bench/`. Each file exports functions `bench...`, which return rows
// `{ name, took, limit }`, usually in milliseconds. Most limits are multiples of a baseline measured in the same run.
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { prepare } from './prepare.mjs'

await prepare({ browser: true })

const wanted = process.argv.slice(2)
const folder = join(import.meta.dirname, 'bench')
const rows = []
for (const file of readdirSync(folder).filter((name) => name.endsWith('.mjs'))) {
  const name = basename(file, '.mjs')
  if (wanted.length && !wanted.includes(name)) continue
  const module = await import(pathToFileURL(join(folder, file)).href)
  for (const [key, measure] of Object.entries(module).filter(([key]) => key.startsWith('bench'))) {
    console.log(`${name}: ${key} ...`)
    try {
      rows.push(...[await measure()].flat())
    } catch (error) {
      rows.push({ name: `${name}: ${error.message.split('\n')[0]}` })
    }
  }
}
/** A change is painted with the next frame, so equal runs differ by up to one. Limits of a single frame don't include painting. */
const FRAME_MS = 17
const limitOf = ({ limit }) => (limit > FRAME_MS && limit < 100 ? limit + FRAME_MS : limit)
const number = (value) => (value == null ? '' : Number(value.toPrecision(3)))
console.table(
  rows.map((row) => {
    const { name, took } = row
    const limit = limitOf(row)
    const verdict = took == null ? 'failed' : limit == null || took <= limit ? 'ok' : 'TOO MUCH'
    return { measured: name, took: number(took), 'at most': number(limit), '': verdict }
  }),
)
process.exit(0)
