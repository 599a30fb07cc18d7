import { createHash } from 'node:crypto'
import { realpathSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { userData } from './paths'

/** A first start answers at once, unless it is busy. */
const ANSWER_TIME = 2000

/** One name for each user-data folder, however its path is written. On Windows and Linux it ends with its process. */
function address() {
  const folder = realpathSync.native(userData())
  const name = 'corvanta-' + createHash('sha256').update(folder).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  return process.platform === 'linux' ? `\0${name}` : join(tmpdir(), name)
}

/** Hands the arguments to the running program; false when there is none. One that does not answer is only busy. */
function handOver(args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address())
    const end = (runs: boolean) => {
      socket.destroy()
      resolve(runs)
    }
    socket.setTimeout(ANSWER_TIME, () => end(true))
    socket.on('error', () => end(false))
    socket.on('data', () => end(true))
    socket.on('connect', () => socket.write(JSON.stringify(args) + '\n'))
  })
}

function listenForOthers(onSecondStart: (args: string[]) => void): Promise<Server | null> {
  const server = createServer((socket) => {
    let text = ''
    socket.on('error', () => {})
    socket.on('data', (data) => {
      text += data
      if (!text.endsWith('\n')) return
      socket.end('ok')
      onSecondStart(JSON.parse(text))
    })
  })
  return new Promise((resolve) => {
    server.on('error', () => resolve(null))
    server.listen(address(), () => resolve(server))
  })
}

/**
 * Makes sure that only one program works on a user-data folder, until its process has ended. False when another one
 * does; that one has then got the arguments.
 */
export async function isOnlyInstance(args: string[], onSecondStart: (args: string[]) => void) {
  for (let tries = 0; tries < 3; tries++) {
    const server = await listenForOthers(onSecondStart)
    server?.unref()
    if (server) return true
    if (await handOver(args)) return false
    // It has just ended, or was killed and has left its name behind.
    if (process.platform === 'darwin') rmSync(address(), { force: true })
  }
  return false
}
