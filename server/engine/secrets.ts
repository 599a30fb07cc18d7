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

/** The contents of a session token. The account and its rights are read at every request. */
export interface Claims {
  user_num: number
  role: string
  /** The company whose records the session works on. */
  companykey: number | null
  /** Session id, so that the session can be ended early. */
  session?: string
  /** Fingerprint of the password: a new password ends all older sessions. */
  password?: string
  /** For tokens that only open one page without a login. */
  page?: { kind: string; ids: number[] }
  /** Time of issue and expiry, in seconds. */
  iat: number
  exp: number
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
const header = encode({ alg: 'HS256', typ: 'JWT' })
export const SESSION_SECONDS = 7 * 24 * 60 * 60

/** Reads a key of this installation, which is created at the first start. */
function installationKey(folder: string, name: string): Buffer {
  const path = join(folder, name)
  if (!existsSync(path)) {
    writeFileSync(`${path}.new`, randomBytes(32), { mode: 0o600 })
    renameSync(`${path}.new`, path)
  }
  return readFileSync(path)
}

const PREFIX = 'sealed:'

/** Encrypts texts for storage. A copy of the records is useless without the key file beside them. */
export class FieldCipher {
  private readonly key: Buffer

  constructor(folder: string) {
    this.key = installationKey(folder, 'sealing-key')
  }

  encrypt(text: string): string {
    const start = randomBytes(12)
    const cipher = createCipheriv('aes-256-gcm', this.key, start)
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return PREFIX + Buffer.concat([start, cipher.getAuthTag(), body]).toString('base64')
  }

  /** Texts without the prefix stay unchanged. */
  decrypt(text: string): string {
    if (!text.startsWith(PREFIX)) return text
    const bytes = Buffer.from(text.slice(PREFIX.length), 'base64')
    try {
      const cipher = createDecipheriv('aes-256-gcm', this.key, bytes.subarray(0, 12))
      cipher.setAuthTag(bytes.subarray(12, 28))
      return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8')
    } catch {
      // A user has typed the prefix.
      return text
    }
  }
}

/** Signs and reads session tokens. */
export class Tokens {
  private readonly key: Buffer

  constructor(folder: string) {
    this.key = installationKey(folder, 'signing-key')
  }

  sign(claims: Omit<Claims, 'iat' | 'exp'>, seconds = SESSION_SECONDS): string {
    const now = Math.floor(Date.now() / 1000)
    const body = `${header}.${encode({ ...claims, iat: now, exp: now + seconds })}`
    return `${body}.${this.signature(body)}`
  }

  /** The claims of a valid token, else undefined. */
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

/** Differs for each password but reveals nothing about it. */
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
