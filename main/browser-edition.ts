import { createServer } from 'node:http'
import { join } from 'node:path'
import { serverOrigin, serverReady, startStandIn, stopStandIn } from './central-server'
import { appFolder } from './paths'
import { pageFiles } from './platform/page-files'
import { pageSettings } from './settings'

/** Serves the page to any browser, for machines without a display. The page talks to the central server by itself. */
async function serve(port: number) {
  startStandIn()
  const server = createServer(async ({ url = '/', headers }, response) => {
    const { hostname } = new URL(`http://${headers.host ?? 'localhost'}`)
    const files = pageFiles(join(appFolder(), 'dist/page'), async () => {
      await serverReady()
      const origin = new URL(serverOrigin())
      // A stand-in on this machine answers under the name by which the browser knows the machine.
      if (origin.hostname === '127.0.0.1') origin.hostname = hostname
      return pageSettings(origin.origin)
    })
    try {
      const file = await files(decodeURIComponent(new URL(url, 'http://page').pathname))
      response.writeHead(file.status, file.headers).end(file.body)
    } catch {
      response.writeHead(400).end()
    }
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })
  await serverReady()
  const address = server.address()
  console.log(`http://localhost:${typeof address === 'object' ? address?.port : port}`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.on(signal, () => void stopStandIn().finally(() => process.exit(0)))
}

const wanted = Number(process.env.PORT ?? 8080)
serve(wanted).catch((error) => {
  if (error.code !== 'EADDRINUSE' || process.env.PORT) throw error
  return serve(0)
})
