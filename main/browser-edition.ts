import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { serverOrigin, serverReady, startMockServer, stopMockServer } from './central-server'
import { appFolder, userData } from './paths'
import { pageFiles } from './platform/page-files'
import { checkSettings, pageSettings } from './settings'
import { isOnlyInstance } from './single-instance'

/** Serves the page to any browser, for machines without a display. The page calls the central server directly. */
const server = createServer(async ({ url = '/', headers }, response) => {
  const { hostname } = new URL(`http://${headers.host ?? 'localhost'}`)
  const files = pageFiles(join(appFolder(), 'dist/page'), async () => {
    await serverReady()
    const origin = new URL(serverOrigin())
    // The mock server runs on this machine: use the host name by which the browser knows it.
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

const listen = (port: number) =>
  new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', resolve)
  })

async function start() {
  checkSettings()
  if (!(await isOnlyInstance([], () => {}))) {
    const other = 'End it first, or name another folder in CORVANTA_USER_DATA.'
    throw new Error(`The program runs already on the data in ${userData()}. ${other}`)
  }
  const wanted = process.env.PORT
  await listen(Number(wanted ?? 8080)).catch((error) => {
    if (error.code !== 'EADDRINUSE' || wanted) throw error
    return listen(0)
  })
  startMockServer()
  await serverReady()
  console.log(`http://localhost:${(server.address() as AddressInfo).port}`)
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.on(signal, () => void stopMockServer().finally(() => process.exit(0)))
}

start().catch((error) => {
  console.error((error as Error).message)
  process.exit(1)
})
