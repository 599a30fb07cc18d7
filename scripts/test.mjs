// `npm test`: everything that continuous integration checks, from a clean checkout on.
import { spawnSync } from 'node:child_process'
import { prepare } from './prepare.mjs'

await prepare({ browser: true })

const steps = [
  ['eslint', '.'],
  ['vue-tsc', '--noEmit'],
  ['vitest', 'run', '--project', 'unit'],
  // Real browsers on a machine that may be busy: the report names each test that needed its second try.
  ['vitest', 'run', '--project', 'browser', '--maxWorkers', '3', '--retry', '1'],
]
for (const [command, ...args] of steps) {
  console.log(`\n> ${command} ${args.join(' ')}`)
  const { status } = spawnSync('npx', ['--no-install', command, ...args], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
}
