import { desktop } from '../environment'

/**
 * Encrypts secrets for storage: by the host or, in a browser, with a key that scripts cannot read. Encrypted texts
 * begin with `protected:`; others stay unchanged.
 */
const PREFIX = 'protected:'

export async function protectSecrets(plain: string[]): Promise<string[]> {
  if (plain.length === 0) return []
  const host = desktop()
  const kept = host ? await host.protectSecrets(plain) : await Promise.all(plain.map(encrypt))
  return assertTexts(kept, plain.length).map((text) => PREFIX + text)
}

/** Decrypts the texts. Those that cannot be read any more (another computer, a lost key) become "". */
export async function revealSecrets(kept: string[]): Promise<string[]> {
  const hidden = kept.filter((text) => text.startsWith(PREFIX)).map((text) => text.slice(PREFIX.length))
  if (hidden.length === 0) return kept
  let plain: string[]
  try {
    const host = desktop()
    plain = assertTexts(
      host ? await host.revealSecrets(hidden) : await Promise.all(hidden.map(decrypt)),
      hidden.length,
    )
  } catch {
    console.warn('보호된 정보를 읽지 못했습니다. 서버에서 다시 받아옵니다.')
    plain = hidden.map(() => '')
  }
  return kept.map((text) => (text.startsWith(PREFIX) ? (plain.shift() ?? '') : text))
}

export const protectText = async (text: string): Promise<string> => (await protectSecrets([text]))[0]
export const revealText = async (text: string): Promise<string> => (await revealSecrets([text]))[0]

function assertTexts(list: unknown, count: number): string[] {
  if (Array.isArray(list) && list.length === count && list.every((text) => typeof text === 'string'))
    return list
  throw new Error('The host did not answer with the protected texts')
}

/**
 * Deletes the key at logout: cleared storage stays on the disk for a while and must be unreadable. The host also clears
 * its browser's cookies and cache.
 */
export async function forgetUser(): Promise<void> {
  const host = desktop()
  if (host) return void (await host.forgetUser())
  pageKey = undefined
  indexedDB.deleteDatabase('corvanta')
}

let pageKey: Promise<CryptoKey> | undefined

/** One per browser profile, not exportable. */
function key(): Promise<CryptoKey> {
  pageKey ??= loadKey().catch((error) => {
    pageKey = undefined
    throw error
  })
  return pageKey
}

async function loadKey(): Promise<CryptoKey> {
  const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ])
  const store = await new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open('corvanta', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore('keys')
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
  try {
    return await new Promise((resolve, reject) => {
      const keys = store.transaction('keys', 'readwrite').objectStore('keys')
      const reading = keys.get('secrets')
      reading.onsuccess = () => {
        if (reading.result) return resolve(reading.result)
        const writing = keys.add(fresh, 'secrets')
        writing.onsuccess = () => resolve(fresh)
        writing.onerror = () => reject(writing.error)
      }
      reading.onerror = () => reject(reading.error)
    })
  } finally {
    store.close()
  }
}

async function encrypt(plain: string): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const hidden = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv },
    await key(),
    new TextEncoder().encode(plain),
  )
  return btoa(String.fromCharCode(...iv)) + '.' + base64(new Uint8Array(hidden))
}

async function decrypt(kept: string): Promise<string> {
  const [iv, hidden] = kept.split('.').map((part) => Uint8Array.from(atob(part), (c) => c.charCodeAt(0)))
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, await key(), hidden))
}

/** In chunks, because a function accepts only so many arguments. */
function base64(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += 8192)
    text += String.fromCharCode(...bytes.subarray(at, at + 8192))
  return btoa(text)
}
