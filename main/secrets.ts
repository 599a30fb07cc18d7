import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { claimsUnderWay } from './automation/runs'
import { handle } from './channels'
import { log } from './log'
import { userData } from './paths'
import { mainWindow } from './window/current'

const IV = 12
const TAG = 16

const file = () => join(userData(), 'secrets.key')

/** Creates the key on first use. Only this user can read the file; the page never gets the key. */
function loadKey(): Buffer {
  // If the file exists but can't be read, this throws: a new key would make all stored secrets unreadable.
  const stored = existsSync(file()) && readFileSync(file())
  if (stored && stored.length === 32) return stored
  const fresh = randomBytes(32)
  writeFileSync(file(), fresh, { mode: 0o600 })
  return fresh
}

/** Makes everything encrypted so far unreadable, including copies. The next use creates a new key. */
const deleteKey = () => rmSync(file(), { force: true })

function protect(plain: string): string {
  const iv = randomBytes(IV)
  const cipher = createCipheriv('aes-256-gcm', loadKey(), iv)
  const text = Buffer.concat([cipher.update(plain, 'utf8'), cipher.final()])
  return Buffer.concat([iv, cipher.getAuthTag(), text]).toString('base64')
}

/** Returns an empty text if the input was changed or encrypted with another key. */
function reveal(stored: string): string {
  const bytes = Buffer.from(stored, 'base64')
  try {
    const decipher = createDecipheriv('aes-256-gcm', loadKey(), bytes.subarray(0, IV))
    decipher.setAuthTag(bytes.subarray(IV, IV + TAG))
    return decipher.update(bytes.subarray(IV + TAG), undefined, 'utf8') + decipher.final('utf8')
  } catch {
    return ''
  }
}

export function registerSecrets() {
  handle('protect-secrets', (plain) => plain.map(protect))
  handle('reveal-secrets', (stored) => stored.map(reveal))
  handle('forget-user', async () => {
    deleteKey()
    await mainWindow()?.clearBrowsingData()
    // Running claims need the portal session until they finish.
    if (!claimsUnderWay().length)
      void import('./automation/common/portal-window')
        .then((portal) => portal.leavePortal())
        .catch((error) => log.warn('공단', '공단 로그아웃 실패:', error))
    return { success: true }
  })
}
