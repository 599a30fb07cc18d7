import { createHash } from 'node:crypto'
import { chmodSync, existsSync, realpathSync, rmSync, statSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { userData } from './paths'

/** A first start answers at once, unless it is busy. */
const ANSWER_TIME = 2000
/** All that a second start has to say is an address of this program. */
const LONGEST_TEXT = 8000

/** One name for each user-data folder, however its path is written. Nobody but its user can say anything there. */
export function address() {
  const folder = realpathSync.native(userData())
  const name = 'corvanta-' + createHash('sha256').update(folder).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const own = process.env.XDG_RUNTIME_DIR
  return join(own && existsSync(own) ? own : tmpdir(), name)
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
    socket.on('end', () => end(true))
    const text = JSON.stringify(args)
    socket.on('connect', () => socket.write((text.length < LONGEST_TEXT ? text : '[]') + '\n'))
  })
}

/** The arguments of a second start; null for anything else. */
function readArguments(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text)
    return Array.isArray(args) && args.every((arg) => typeof arg === 'string') ? args : null
  } catch {
    return null
  }
}

function listenForOthers(onSecondStart: (args: string[]) => void): Promise<Server | null> {
  const server = createServer((socket) => {
    let text = ''
    socket.on('error', () => {})
    socket.on('data', (data) => {
      text += data
      if (text.length > LONGEST_TEXT) return socket.destroy()
      if (!text.endsWith('\n')) return
      const args = readArguments(text)
      socket.end('ok')
      if (args) onSecondStart(args)
    })
  })
  return new Promise((resolve) => {
    server.on('error', () => resolve(null))
    const place = address()
    server.listen(place, () => {
      resolve(server)
      if (process.platform === 'win32') return
      chmodSync(place, 0o600)
      process.once('exit', () => rmSync(place, { force: true }))
    })
  })
}

/**
 * Makes sure that only one program works on a user-data folder, until its process has ended. False when another one
 * does; that one has then got the arguments.
 */
export async function isOnlyInstance(args: string[], onSecondStart: (args: string[]) => void) {
  const madeAt = () => statSync(address(), { throwIfNoEntry: false })?.ctimeMs
  for (let tries = 0; tries < 3; tries++) {
    const server = await listenForOthers(onSecondStart)
    server?.unref()
    if (server) return true
    const before = process.platform !== 'win32' && madeAt()
    if (await handOver(args)) return false
    // It has just ended, or was killed and has left its name behind. A third start may have taken that over by now.
    if (before && madeAt() === before) rmSync(address(), { force: true })
  }
  return false
}
