import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { saveCrawlingFiles } from './attachments'

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'attachments-'))
  vi.stubEnv('TMPDIR', folder)
  vi.stubEnv('TEMP', folder)
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})
const file = (name: string, text: string) => ({ name, data: [...Buffer.from(text)] })

test('files keep their own name, and equal names are numbered within one call', async () => {
  const files = [
    file('처방전.pdf', '1'),
    file('처방전.pdf', '2'),
    file('a/처방전.PDF', '3'),
    file('처방전 (2).pdf', '4'),
  ]
  const answer = await saveCrawlingFiles({ claimId: 17, files })
  expect(answer.files.map(({ name }) => name)).toEqual([
    '처방전.pdf',
    '처방전 (2).pdf',
    '처방전 (3).PDF',
    '처방전 (2) (2).pdf',
  ])
  expect(answer.files.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(['1', '2', '3', '4'])
  expect(answer.files[2].originalName).toBe('a/처방전.PDF')
  // The next call overwrites what the last one left.
  const again = await saveCrawlingFiles({ claimId: '17', files: [file('처방전.pdf', 'new')] })
  expect(readFileSync(again.files[0].path, 'utf8')).toBe('new')
})

test('bytes are accepted in every form; an incomplete file fails alone', async () => {
  const bytes = Buffer.from('abc')
  const { files, failed } = await saveCrawlingFiles({
    claimId: 'forms',
    files: [
      { name: '1', data: new Uint8Array(bytes), size: 3, type: 'application/pdf', documentType: 'local' },
      { name: '2', data: new Uint8Array(bytes).buffer, size: 0 },
      { name: '3', data: [...bytes] },
      { name: '4', data: [...bytes], size: 5 },
    ],
  })
  expect(files.map(({ path, size }) => [readFileSync(path, 'utf8'), size])).toEqual(Array(3).fill(['abc', 3]))
  expect(files[0]).toMatchObject({ type: 'application/pdf', documentType: 'local' })
  expect(failed).toEqual([{ name: '4', error: '크기 불일치 (기대 5B / 실제 3B)' }])
})

test('neither file names nor claim ids can leave the folder', async () => {
  const names = ['../../evil.js', '..\\..\\evil.js', 'C:\\Windows\\evil.js', '..', 'con.pdf']
  const { files, tempDir } = await saveCrawlingFiles({
    claimId: 'x',
    files: names.map((name) => file(name, '')),
  })
  expect(files.map(({ path }) => dirname(path))).toEqual(names.map(() => tempDir))
  for (const claimId of ['', '..', '../x', 'a/b'])
    await expect(saveCrawlingFiles({ claimId, files: [] })).rejects.toThrow()
})
