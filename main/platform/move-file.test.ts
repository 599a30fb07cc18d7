import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { moveFile } from './move-file'

const held = vi.hoisted(() => ({ times: 0, code: 'EPERM' }))
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>()
  const rename: typeof real.rename = async (from, to) => {
    if (held.times-- > 0) throw Object.assign(new Error(held.code), { code: held.code })
    return real.rename(from, to)
  }
  return { ...real, rename }
})

test('a file that a virus scanner holds is replaced once it is free; other failures are reported at once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'move-'))
  const [from, to] = [join(folder, 'new'), join(folder, 'old')]
  writeFileSync(from, 'new')
  writeFileSync(to, 'old')
  Object.assign(held, { times: 3, code: 'EBUSY' })
  await moveFile(from, to)
  expect([readFileSync(to, 'utf8'), existsSync(from)]).toEqual(['new', false])
  Object.assign(held, { times: 1, code: 'ENOSPC' })
  await expect(moveFile(to, from)).rejects.toThrow('ENOSPC')
  expect(existsSync(to)).toBe(true)
  rmSync(folder, { recursive: true })
})
