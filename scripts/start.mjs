// `npm start` builds and runs the program. It needs only Node.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { prepare } from './prepare.mjs'

const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
await prepare({ browser: !!hasDisplay })

const { build } = await import('./build.mjs')
const host = join(import.meta.dirname, '../dist/host')
const environment = { NODE_ENV: 'production', ...process.env }

await build()
console.log(hasDisplay ? 'Corvanta starts.' : 'There is no display: open the program in a browser.')
console.log('Sign in as "admin" with the password "corvanta"; README.md names more accounts.')
const script = hasDisplay ? 'start.js' : 'browser-edition.js'
const program = spawn(process.execPath, [join(host, script), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: environment,
})
// Passes signals on and waits, because the program needs time to quit.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => program.kill(signal))
program.on('exit', (code) => process.exit(code ?? 0))
