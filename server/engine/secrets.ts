import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  randomBytes,
  scryptSync,
  timingSafeEqual,
} from 'node:crypto'
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** What a session says about itself; who the person is and what they may do is looked up at every request. */
export interface Claims {
  user_num: number
  role: string
  /** The company whose records the session works on. */
  companykey: number | null
  /** Names the session, so that it can end before its time. */
  session?: string
  /** Changes with the password: a session that was opened with another one has ended. */
  password?: string
  /** Not a session, but the permission to open one page without one. */
  page?: { kind: string; ids: number[] }
  /** When it was issued and when it ends, in seconds. */
  iat: number
  exp: number
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
const header = encode({ alg: 'HS256', typ: 'JWT' })
/** How long a session lasts. */
export const SESSION_SECONDS = 7 * 24 * 60 * 60

/** A key that this installation made for itself at its first start. */
function ownKey(folder: string, name: string): Buffer {
  const path = join(folder, name)
  if (!existsSync(path)) {
    writeFileSync(`${path}.new`, randomBytes(32), { mode: 0o600 })
    renameSync(`${path}.new`, path)
  }
  return readFileSync(path)
}

const MARK = 'sealed:'

/** Locks texts away before they are stored: a copy of the records without the key beside them says nothing. */
export class FieldCipher {
  private readonly key: Buffer

  constructor(folder: string) {
    this.key = ownKey(folder, 'sealing-key')
  }

  close(text: string): string {
    const start = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', this.key, start)
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return MARK + Buffer.concat([start, cipher.getAuthTag(), body]).toString('base64')
  }

  /** What was never locked away stays as it is. */
  open(text: string): string {
    if (!text.startsWith(MARK)) return text
    const bytes = Buffer.from(text.slice(MARK.length), 'base64')
    try {
      const cipher = createDecipheriv('aes-256-gcm', this.key, bytes.subarray(0, 12))
      cipher.setAuthTag(bytes.subarray(12, 28))
      return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8')
    } catch {
      // Somebody typed the mark.
      return text
    }
  }
}

/** Signs and reads session tokens with a key that this installation made for itself at its first start. */
export class Tokens {
  private readonly key: Buffer

  constructor(folder: string) {
    this.key = ownKey(folder, 'signing-key')
  }

  sign(claims: Omit<Claims, 'iat' | 'exp'>, seconds = SESSION_SECONDS): string {
    const now = Math.floor(Date.now() / 1000)
    const body = `${header}.${encode({ ...claims, iat: now, exp: now + seconds })}`
    return `${body}.${this.signature(body)}`
  }

  /** The claims of a token of ours that is still valid, else nothing. */
  read(token: string): Claims | undefined {
    const [head, claims, signature = ''] = token.split('.')
    const expected = Buffer.from(this.signature(`${head}.${claims}`))
    const given = Buffer.from(signature)
    if (head !== header || given.length !== expected.length || !timingSafeEqual(given, expected))
      return undefined
    const read = JSON.parse(Buffer.from(claims, 'base64url').toString()) as Claims
    return read.exp > Date.now() / 1000 ? read : undefined
  }

  private signature(text: string): string {
    return createHmac('sha256', this.key).update(text).digest('base64url')
  }
}

export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('base64url')}.${scryptSync(password, salt, 32).toString('base64url')}`
}

/** Tells two passwords of an account apart, and nothing about either. */
export const passwordFingerprint = (stored: unknown) =>
  createHash('sha256').update(String(stored)).digest('base64url').slice(0, 12)

export function verifyPassword(password: unknown, stored: unknown): boolean {
  const [salt, hash] = String(stored ?? '').split('.')
  if (!hash || typeof password !== 'string') return false
  return timingSafeEqual(
    scryptSync(password, Buffer.from(salt, 'base64url'), 32),
    Buffer.from(hash, 'base64url'),
  )
}
