import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answer } from '../channels'
import { setPlatform, type DesktopPlatform } from '../platform'
import { registerFiles } from '.'

const disk = vi.hoisted(() => ({ full: false }))
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>()
  const writeFile: typeof real.writeFile = async (file, data, options) => {
    if (!disk.full) return real.writeFile(file, data, options)
    await real.writeFile(file, 'half')
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  }
  return { ...real, writeFile }
})

let folder: string
const openFile = vi.fn(async () => '')
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'))
  vi.stubEnv('CORVANTA_DOWNLOADS', folder)
  setPlatform({ openFile } as unknown as DesktopPlatform)
})
afterEach(() => {
  disk.full = false
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

const pdf = Buffer.from('%PDF-1').toString('base64')
const save = (fileName: string, pdfData = pdf) => answer('save-pdf', [{ fileName, pdfData }]) as Promise<any>

test('a file from the page is saved under a safe name and can be opened', async () => {
  writeFileSync(join(folder, '.corvanta-1-1.part'), 'left by a killed program')
  registerFiles()
  const reply = await save('../홍길동: 계약서.pdf')
  const filePath = join(folder, '홍길동_ 계약서.pdf')
  expect(reply).toEqual({ success: true, filePath, fileName: '홍길동_ 계약서.pdf' })
  expect(readdirSync(folder)).toEqual(['홍길동_ 계약서.pdf'])
  expect(await answer('open-file', [{ filePath }])).toEqual({ success: true })
  expect(openFile).toHaveBeenCalledWith(filePath)

  const sheet = {
    fileName: '목록.csv',
    base64Data: 'data:text/csv;base64,' + Buffer.from('가,나').toString('base64'),
  }
  expect(await answer('save-file', [sheet])).toMatchObject({ success: true })
  expect(readFileSync(join(folder, '목록.csv'), 'utf8')).toBe('가,나')
})

test('a file that the program did not save is not opened', async () => {
  const filePath = join(folder, 'other.pdf')
  writeFileSync(filePath, '')
  openFile.mockClear()
  expect(await answer('open-file', [{ filePath }])).toMatchObject({ success: false })
  expect(openFile).not.toHaveBeenCalled()
})

test('no file replaces another one, and an identical file is not saved twice', async () => {
  const names = async (...saved: [string, string?][]) => {
    const found = []
    for (const one of saved) found.push((await save(...one)).fileName)
    return found
  }
  expect(await names(['김/a.pdf', 'YQ=='], ['이/a.pdf', 'Yg=='], ['이/a.pdf', 'Yg=='])).toEqual([
    'a.pdf',
    'a (1).pdf',
    'a (1).pdf',
  ])
  writeFileSync(join(folder, 'a.pdf'), 'edited')
  expect(await names(['a.pdf', 'YQ=='])).toEqual(['a (2).pdf'])
  expect(readFileSync(join(folder, 'a.pdf'), 'utf8')).toBe('edited')
  expect(await save('empty.pdf', '')).toMatchObject({ success: false })
  expect(readdirSync(folder)).toHaveLength(3)
})

test('a full disk is reported, leaves no partial file and keeps the older one', async () => {
  await save('계약서.pdf')
  disk.full = true
  expect(await save('계약서.pdf', 'bmV3')).toEqual({
    success: false,
    error: expect.stringContaining('디스크 공간이 부족'),
  })
  expect(readFileSync(join(folder, '계약서.pdf'), 'utf8')).toBe('%PDF-1')
  expect(readdirSync(folder)).toEqual(['계약서.pdf'])
})
