/*
 * Checks safeFileName against a table of single names, from path parts and forbidden characters to
 * missing input, and then against a name longer than the limit.
 */
import { expect, test } from 'vitest'
import { safeFileName } from './safe-name'

test.each([
  ['a plain Korean name stays', '홍길동_계약서.pdf', '홍길동_계약서.pdf'],
  ['a decomposed Korean name is composed', '홍길동.pdf'.normalize('NFD'), '홍길동.pdf'],
  ['only the last component counts', '..\\..\\Startup/run.bat', 'run.bat'],
  ['a name of dots is no name', '..', '파일'],
  ['nothing at all', undefined, '파일'],
  ['a path that ends in a separator', 'folder/', 'folder'],
  ['forbidden characters', '2024:05 "청구"?.xlsx', '2024_05 _청구__.xlsx'],
  ['control and direction characters', 'a\u202egpj.exe\u0000', 'agpj.exe'],
  ['a reserved name', 'con.txt', '_con.txt'],
  ['a name that only begins like a reserved one', 'console.txt', 'console.txt'],
  ['trailing dots and blanks', 'report. . ', 'report'],
])('%s', (_, given, expected) => expect(safeFileName(given)).toBe(expected))

test('a long name keeps its extension and whole characters', () => {
  // '가' takes three UTF-8 bytes, so this name starts at 904 bytes. The extension uses 4 of the
  // 200, and 65 characters fit into the other 196, which gives 199.
  const name = safeFileName('가'.repeat(300) + '.pdf')
  expect(name).toMatch(/^가+\.pdf$/)
  expect(Buffer.byteLength(name)).toBeLessThanOrEqual(200)
})
