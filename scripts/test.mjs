// `npm test`: everything that continuous integration checks, from a clean checkout on. `npm test app/orders` runs the tests
// of a folder or file alone, `npm run check` only lint and types.
import { spawnSync } from 'node:child_process'
import { prepare } from './prepare.mjs'

const wanted = process.argv.slice(2)
const isCheck = wanted.includes('--check')
await prepare({ browser: !isCheck })

const checks = [
  ['eslint', '.'],
  ['vue-tsc', '--noEmit'],
]
const tests = [
  ['vitest', 'run', '--project', 'unit'],
  // Real browsers on a machine that may be busy: the report names each test that needed its second try.
  ['vitest', 'run', '--project', 'browser', '--maxWorkers', '3', '--retry', '1'],
]
const some = tests.map((command) => [...command, '--passWithNoTests', ...wanted])
const steps = isCheck ? checks : wanted.length ? some : [...checks, ...tests]
for (const [command, ...args] of steps) {
  console.log(`\n> ${command} ${args.join(' ')}`)
  const { status } = spawnSync('npx', ['--no-install', command, ...args], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}
