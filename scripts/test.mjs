// `npm test` runs lint, type check and all tests. `npm test app/orders` runs the tests of a folder or file, `npm run check`
// only lint and type check.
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
  // Browser tests can time out on a busy machine, so they get a second try. The report says why the first one failed.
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
