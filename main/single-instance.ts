import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { userData } from './paths'

/** A first start answers at once; one that hangs for so long does not count as running. */
const ANSWER_TIME = 2000

/** One name for each user-data folder; a socket's path may only be short. */
function address() {
  const name = 'corvanta-' + createHash('sha256').update(userData()).digest('hex').slice(0, 16)
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
}

/** Hands the arguments to the running program; false when none answers. */
function handOver(args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address())
    const end = (taken: boolean) => {
      socket.destroy()
      resolve(taken)
    }
    socket.setTimeout(ANSWER_TIME, () => end(false))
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

/** Makes sure that the program runs once. The lock belongs to the process: killed, it leaves none behind. */
export class SingleInstance {
  private server: Server | null = null

  constructor(private onSecondStart: (args: string[]) => void) {}

  /** False when the program runs already; that one has then got the arguments. */
  async take(args: string[] = []): Promise<boolean> {
    for (let tries = 0; tries < 3 && !this.server; tries++) {
      this.server = await listenForOthers(this.onSecondStart)
      if (this.server) break
      if (await handOver(args)) return false
      // Nobody answers: the socket was left by a program that was killed.
      if (process.platform !== 'win32') rmSync(address(), { force: true })
    }
    this.server?.unref()
    return this.server !== null
  }

  release(): Promise<void> {
    const server = this.server
    this.server = null
    return new Promise((resolve) => (server ? server.close(() => resolve()) : resolve()))
  }
}
