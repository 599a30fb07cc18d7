/* eslint-disable @typescript-eslint/no-explicit-any -- the DevTools protocol has no types here */
import { spawn, type ChildProcess } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'

/** A session of the DevTools protocol, with one window or with the browser itself. */
export interface Devtools {
  send(method: string, params?: object): Promise<any>
  on(event: string, listener: (payload: any) => void): void
}

/** Users see this text if the program can't start. */
class BrowserEndedError extends Error {
  constructor() {
    super('브라우저가 종료되었습니다. PC를 다시 시작한 뒤 프로그램을 실행해 주세요.')
  }
}

/** After this time the browser is killed. */
const CLOSE_TIMEOUT = 4000

/**
 * A browser process, controlled through a pipe. The main window does not use `playwright-core`, which would cost a second
 * at every start and twice the memory. The browser ends with the pipe, so it never outlives the program.
 */
export class DevtoolsBrowser {
  /** Resolves when the process has ended. */
  readonly ended: Promise<void>
  private pending = new Map<number, { resolve(result: any): void; reject(error: Error): void }>()
  private listeners = new Map<string, ((payload: any) => void)[]>()
  private calls = 0
  private out: Writable

  private constructor(private process: ChildProcess) {
    this.out = process.stdio[3] as Writable
    this.out.on('error', () => {})
    this.listen(process.stdio[4] as Readable)
    this.ended = new Promise((resolve) => {
      process.once('exit', () => resolve())
      process.once('error', () => resolve())
    })
    void this.ended.then(() => this.failAll())
  }

  get isRunning() {
    return this.process.exitCode === null && this.process.signalCode === null
  }

  static start(executable: string, args: string[], env: NodeJS.ProcessEnv): Promise<DevtoolsBrowser> {
    return new Promise((resolve, reject) => {
      const options = { env, stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] as any }
      const started = spawn(executable, ['--remote-debugging-pipe', ...args], options)
      started.once('error', reject)
      started.once('spawn', () => resolve(new DevtoolsBrowser(started)))
    })
  }

  /** Without an id, the session of the browser itself. */
  session(sessionId?: string): Devtools {
    return {
      send: (method, params) => this.call(method, params, sessionId),
      on: (event, listener) => {
        const key = `${sessionId ?? ''} ${event}`
        this.listeners.set(key, [...(this.listeners.get(key) ?? []), listener])
      },
    }
  }

  async attach(targetId: string): Promise<Devtools> {
    const { sessionId } = await this.call('Target.attachToTarget', { targetId, flatten: true })
    return this.session(sessionId)
  }

  /** Lets the browser save its profile, and kills it if it does not end. */
  async close() {
    if (!this.isRunning) return
    this.call('Browser.close').catch(() => {})
    const late = setTimeout(() => this.process.kill('SIGKILL'), CLOSE_TIMEOUT)
    await this.ended
    clearTimeout(late)
  }

  private call(method: string, params: object = {}, sessionId?: string): Promise<any> {
    if (!this.isRunning) return Promise.reject(new BrowserEndedError())
    const id = ++this.calls
    return new Promise((resolve, reject) => {
      this.pending.set(id, { resolve, reject })
      this.out.write(JSON.stringify({ id, method, params, sessionId }) + '\0')
    })
  }

  private listen(pipe: Readable) {
    let parts: Buffer[] = []
    pipe.on('error', () => {})
    pipe.on('data', (data: Buffer) => {
      let start = 0
      for (let end; (end = data.indexOf(0, start)) >= 0; start = end + 1) {
        parts.push(data.subarray(start, end))
        const message = JSON.parse(Buffer.concat(parts).toString())
        parts = []
        this.receive(message)
      }
      if (start < data.length) parts.push(data.subarray(start))
    })
  }

  private receive({ id, method, params, sessionId, result, error }: any) {
    if (method) {
      for (const listener of this.listeners.get(`${sessionId ?? ''} ${method}`) ?? []) listener(params)
      return
    }
    const caller = this.pending.get(id)
    this.pending.delete(id)
    if (error) caller?.reject(new Error(error.message))
    else caller?.resolve(result)
  }

  private failAll() {
    for (const { reject } of this.pending.values()) reject(new BrowserEndedError())
    this.pending.clear()
  }
}
