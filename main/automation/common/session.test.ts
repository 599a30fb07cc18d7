/*
 * Runs the session store against real files in a temporary folder and takes one site through a
 * first sign-in, a call without an account and a change of account. The steps build on each other:
 * each call sees the files that the earlier ones left.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { createSessionStore } from './session'

const baseDir = mkdtempSync(join(tmpdir(), 'session-'))
afterAll(() => rmSync(baseDir, { recursive: true, force: true }))

test('another account starts with a clean profile, the first one deletes nothing', async () => {
  const store = createSessionStore('shops', { baseDir })
  // Closing fails on purpose: the stored files must be deleted even so.
  const closed = vi.fn(() => Promise.reject(new Error('already closed')))
  // Also creates the folder that the state file on the next line needs.
  mkdirSync(join(store.profileDirFor('kaha'), 'Default'), { recursive: true })
  writeFileSync(store.statePathFor('kaha'), '{}')

  expect(await store.invalidateSessionIfAccountChanged('kaha', 'a', closed)).toEqual({
    previousLoginId: '',
    changed: false,
  })
  store.writeStoredLoginId('kaha', 'a')
  expect(await store.invalidateSessionIfAccountChanged('kaha', '', closed)).toEqual({
    previousLoginId: 'a',
    changed: false,
  })
  expect(closed).not.toHaveBeenCalled()
  expect(existsSync(store.statePathFor('kaha'))).toBe(true)
  // Windows has no such permission bits; the mask removes the file type from the mode.
  if (process.platform !== 'win32') expect(statSync(store.accountPathFor('kaha')).mode & 0o777).toBe(0o600)

  expect(await store.invalidateSessionIfAccountChanged('kaha', 'b', closed)).toEqual({
    previousLoginId: 'a',
    changed: true,
  })
  expect(closed).toHaveBeenCalledOnce()
  expect([store.statePathFor('kaha'), store.profileDirFor('kaha')].some(existsSync)).toBe(false)
  expect(store.profileDirFor()).toBe(join(baseDir, 'shops', 'default-profile'))
  expect(() => createSessionStore('')).toThrow('createSessionStore: namespace 가 필요합니다.')
})
