import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { chmodSync, existsSync, readFileSync, realpathSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { userData } from './paths'

/** The first instance responds at once, unless it is busy. */
const RESPONSE_TIMEOUT = 2000
/** A second start only sends a `corvanta:` URL. */
const MAX_ARGUMENTS_LENGTH = 8000
const MAX_LINE_LENGTH = MAX_ARGUMENTS_LENGTH + 1000

/** Whether only this user can create and replace files in the folder. */
function isPrivate(folder: string) {
  const { uid, mode } = statSync(folder)
  return uid === process.getuid?.() && (mode & 0o022) === 0
}

/** One socket for each user data folder. On Windows another user can create a pipe of this name first. */
export function socketPath() {
  const folder = realpathSync.native(userData())
  const name = 'corvanta-' + createHash('sha256').update(folder).digest('hex').slice(0, 16)
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const folders = [process.env.XDG_RUNTIME_DIR, tmpdir()]
  return join(folders.find((one) => one && existsSync(one) && isPrivate(one)) ?? folder, name)
}

/**
 * Both instances prove that they can read this file in the user's folder. Otherwise another user of the computer could
 * receive the sign-in codes that a second start sends, or send false ones.
 */
const keyFile = () => join(userData(), 'instance.key')
const readKey = () => (existsSync(keyFile()) ? readFileSync(keyFile()) : Buffer.alloc(0))

function createKey() {
  const stored = readKey()
  if (stored.length === 32) return stored
  const key = randomBytes(32)
  try {
    writeFileSync(keyFile(), key, { mode: 0o600 })
  } catch {
    // The disk is full: second starts can't send their arguments.
  }
  return key
}

/** `side` prevents a proof from being sent back as the other side's. */
const prove = (key: Buffer, side: 'first' | 'second', text: string) =>
  createHmac('sha256', key).update(`${side} ${text}`).digest('hex')

function isProof(given: string, expected: string) {
  const [one, other] = [given, expected].map((text) => Buffer.from(text))
  return one.length === other.length && timingSafeEqual(one, other)
}

const challenge = () => randomBytes(16).toString('hex')

function onLine(socket: Socket, listener: (line: string) => void) {
  let text = ''
  socket.setEncoding('utf8').on('data', (data) => {
    text += data
    if (text.length > MAX_LINE_LENGTH) return socket.destroy()
    const lines = text.split('\n')
    text = lines.pop()!
    lines.forEach(listener)
  })
}

/**
 * Sends the arguments to the running program. Returns false if there is none. One that does not respond is busy, so it counts
 * as running. One that cannot prove who it is gets no arguments.
 */
function handOver(args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(socketPath())
    const end = (runs: boolean) => {
      socket.destroy()
      resolve(runs)
    }
    socket.setTimeout(RESPONSE_TIMEOUT, () => end(true))
    socket.on('error', () => end(false))
    socket.on('end', () => end(true))
    const own = challenge()
    socket.on('connect', () => socket.write(own + '\n'))
    onLine(socket, (line) => {
      const [proof, theirs] = line.split(' ')
      const key = readKey()
      // Anyone can compute a proof with an empty key.
      if (!theirs || !key.length || !isProof(proof, prove(key, 'first', own))) return end(true)
      const all = JSON.stringify(args)
      const text = all.length < MAX_ARGUMENTS_LENGTH ? all : '[]'
      socket.write(`${prove(key, 'second', theirs + text)} ${text}\n`)
    })
  })
}

/** Returns null if the text is not a list of arguments. */
function readArguments(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text)
    return Array.isArray(args) && args.every((arg) => typeof arg === 'string') ? args : null
  } catch {
    return null
  }
}

function listenForSecondStarts(onSecondStart: (args: string[]) => void): Promise<Server | null> {
  let key: Buffer
  const server = createServer((socket) => {
    const own = challenge()
    let isGreeted = false
    socket.on('error', () => {})
    onLine(socket, (line) => {
      if (!isGreeted) {
        isGreeted = true
        return socket.write(`${prove(key, 'first', line)} ${own}\n`)
      }
      const [proof] = line.split(' ', 1)
      const text = line.slice(proof.length + 1)
      const args = isProof(proof, prove(key, 'second', own + text)) && readArguments(text)
      socket.end()
      if (args) onSecondStart(args)
    })
  })
  return new Promise((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    )
    const path = socketPath()
    server.listen(path, () => {
      key = createKey()
      resolve(server)
      if (process.platform === 'win32') return
      chmodSync(path, 0o600)
      process.once('exit', () => rmSync(path, { force: true }))
    })
  })
}

/** Allows one program per user data folder. Returns false if another one is running, and sends it the arguments. */
export async function isOnlyInstance(args: string[], onSecondStart: (args: string[]) => void) {
  const madeAt = () => statSync(socketPath(), { throwIfNoEntry: false })?.ctimeMs
  for (let tries = 0; tries < 3; tries++) {
    const server = await listenForSecondStarts(onSecondStart)
    server?.unref()
    if (server) return true
    const before = process.platform !== 'win32' && madeAt()
    if (await handOver(args)) return false
    // The other program has ended and left its socket file. Keep the file if a third start has replaced it.
    if (before && madeAt() === before) rmSync(socketPath(), { force: true })
  }
  return false
}
