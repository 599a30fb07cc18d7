// `npm run dev` starts the program with hot reload of the frontend. With `--browser`, or without a display, it only serves
// the frontend for any browser.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { prepare } from './prepare.mjs'

const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
const inWindow = hasDisplay && !process.argv.includes('--browser')
await prepare({ browser: inWindow })

const root = join(import.meta.dirname, '..')
const { build } = await import('./build.mjs')
await build(['host', 'server'])

const mockServer = spawn(
  process.execPath,
  [join(root, 'dist/server/serve.js'), '0', join(root, 'data/server')],
  {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  },
)
const named = process.env.CORVANTA_DEV_API?.replace(/\/api\/?$/, '')
const target = named ?? (await new Promise((resolve) => mockServer.once('message', resolve)))

const { pageSettings } = await import('../dist/host/settings.js')
const { createServer } = await import('vite')
const server = await createServer({
  configFile: join(root, 'vite.config.ts'),
  server: {
    port: Number(process.env.PORT ?? 8080),
    // With a proxy, page and API share one origin, so the page works in any browser.
    proxy: { '/api': { target, changeOrigin: true } },
  },
  plugins: [
    {
      name: 'page-settings',
      configureServer({ middlewares }) {
        middlewares.use('/settings.js', (_request, response) => {
          response.setHeader('Content-Type', 'text/javascript')
          response.end(
            `window.corvantaSettings = ${JSON.stringify({ ...pageSettings(target), serverOrigin: '' })}`,
          )
        })
      },
    },
  ],
})
await server.listen()
const address = server.resolvedUrls.local[0].replace(/\/$/, '')
console.log(`The page: ${address}`)

const end = async () => {
  mockServer.disconnect()
  await server.close()
  process.exit(0)
}
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, end)

if (inWindow) {
  const program = spawn(process.execPath, [join(root, 'dist/host/start.js')], {
    stdio: 'inherit',
    env: {
      ...process.env,
      NODE_ENV: 'development',
      CORVANTA_DEV_URL: address,
      CORVANTA_DEV_API: `${target}/api`,
    },
  })
  program.on('exit', end)
}
