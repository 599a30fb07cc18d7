import { fork, type ChildProcess } from 'node:child_process'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { log } from './log'
import { appFolder, isDevelopment, userData } from './paths'
import { settings } from './settings'

/** The first start takes longer, because the mock server writes its demo records. */
const START_TIMEOUT = 60_000

let child: ChildProcess | null = null
let mockUrl = ''
let urlKnown: Promise<void> = Promise.resolve()
let ready: Promise<void> = Promise.resolve()

const configuredOrigin = () =>
  (isDevelopment() && process.env.CORVANTA_DEV_API?.replace(/\/api\/?$/, '')) || settings().server

/** Origin of the central server, without "/api". */
export const serverOrigin = () => configuredOrigin() || mockUrl || 'http://127.0.0.1:3000'

/** Base URL of all requests to the central server; ends with "/api". */
export const apiBase = () => serverOrigin() + '/api'

/** Resolves when the server's URL is known. The page can load before the server responds. */
export const serverUrlKnown = () => urlKnown

/** Resolves when the mock server responds, or at once if a real server is configured. */
export const serverReady = () => ready

function start(port: number): Promise<void> {
  return new Promise((resolve) => {
    const server = fork(join(appFolder(), 'dist/server/serve.js'), [String(port), join(userData(), 'server')])
    const late = setTimeout(resolve, START_TIMEOUT)
    child = server
    server.once('message', (url) => {
      mockUrl = String(url)
      clearTimeout(late)
      resolve()
    })
    server.on('exit', (code) => {
      clearTimeout(late)
      resolve()
      if (child !== server) return
      log.error('Server', `대체 서버가 종료되었습니다 (${code}).`)
      // The page keeps using the URL, so the next server needs the same port.
      if (mockUrl)
        setTimeout(() => child === server && void start(Number(new URL(mockUrl).port)), 1000).unref()
    })
  })
}

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const probe = createServer().once('error', reject)
    probe.listen(0, '127.0.0.1', () => {
      const address = probe.address()
      probe.close(() => resolve(typeof address === 'object' && address ? address.port : 0))
    })
  })
}

/** Starts the mock server when `after` has settled, unless a real one is configured. Its URL is known before. */
export function startMockServer(after: Promise<unknown> = Promise.resolve()) {
  if (configuredOrigin()) return
  // After a restart the page still uses the earlier URL.
  const port = mockUrl ? Promise.resolve(Number(new URL(mockUrl).port)) : freePort()
  urlKnown = port.then((number) => void (mockUrl = `http://127.0.0.1:${number}`))
  ready = Promise.all([port, after.catch(() => {})]).then(([number]) => start(number))
}

export function stopMockServer(): Promise<void> {
  const server = child
  child = null
  return new Promise((resolve) => {
    if (!server || server.exitCode !== null) return resolve()
    server.once('exit', () => resolve())
    server.disconnect()
  })
}
