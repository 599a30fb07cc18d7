/*
 * Checks the calculations and path rules behind the documents without opening a browser. Print
 * options, size limits and zoom are plain functions called with values at their boundaries. The
 * template test reads real files from a temporary folder, then repeats the path check with Windows
 * rules.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, win32 } from 'node:path'
import { expect, test } from 'vitest'
import type { PdfRequestOptions } from '@bridge'
import { windowHeight } from './capture'
import { isSentAsFile } from './load-html'
import { pageZoom } from './one-page'
import { printOptions } from './print-options'
import { readTemplate, resolveInside } from './templates'

// The third column is the expected top margin in inches. An explicit `margins` wins over the
// `marginsType` preset, and type `none` ignores the given top of 2.
test.each<[string, PdfRequestOptions | undefined, number]>([
  ['the standard margin by default', undefined, 0.8],
  ['a preset leaves margins to the document', { marginsType: 0 }, 0],
  ['none', { margins: { marginType: 'none', top: 2 } }, 0],
  ["the browser's own", { margins: { marginType: 'default' } }, 0.4],
  ['single sides', { margins: { marginType: 'custom', top: 0.5 }, marginsType: 1 }, 0.5],
])('margins: %s', (_, options, top) => {
  expect(printOptions(options, 0.8)).toMatchObject({ format: 'A4', margin: { top: `${top}in` } })
})

test('background, orientation and paper can be set; an unknown paper is A4', () => {
  const given = { printBackground: false, landscape: true, pageSize: 'Letter' }
  expect(printOptions(given, 0)).toMatchObject({ printBackground: false, landscape: true, format: 'Letter' })
  expect(printOptions({ pageSize: 'napkin' }, 0)).toMatchObject({ printBackground: true, format: 'A4' })
})

test('limits for sending a document as a file, shrinking a page and the height of a screenshot', () => {
  const head = 'data:text/html;charset=utf-8,'.length
  expect(isSentAsFile('a'.repeat(1_572_864 - head))).toBe(false)
  // The letter takes nine characters when percent-encoded. 9 - 8 leaves the address one character
  // over the limit, while the line above meets it exactly.
  expect(isSentAsFile('가' + 'a'.repeat(1_572_864 - head - 8))).toBe(true)
  // 1123 pixels is the height of an A4 page at 96 per inch, so twice that needs half the size.
  expect([pageZoom(1123), pageZoom(2246)]).toEqual([1, 0.5])
  expect([windowHeight(1000), windowHeight(100_000)]).toEqual([1200, 50_000])
})

test('templates are read only from their own folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'templates-'))
  mkdirSync(join(folder, 'templates'))
  writeFileSync(join(folder, 'templates/estimate.html'), '<h1>견적서</h1>')
  writeFileSync(join(folder, 'secret.html'), '')
  const read = (name: string) => readTemplate(name, join(folder, 'templates'))
  expect(await read('estimate.html')).toEqual({
    success: true,
    content: '<h1>견적서</h1>',
    fileName: 'estimate.html',
  })
  // `secret.html` exists but lies outside the folder, and gets the same error as a missing file.
  for (const name of ['../secret.html', join(folder, 'secret.html'), '', 'missing.html'])
    expect(await read(name)).toMatchObject({
      success: false,
      error: expect.stringContaining('찾을 수 없습니다'),
    })
  rmSync(folder, { recursive: true })

  // Passing `win32` applies Windows path rules on any system. Besides `..`, these names leave the
  // folder through another drive, a drive-relative path or a network share.
  const onWindows = (name: string) => resolveInside('C:\\app\\templates', name, win32)
  expect(onWindows('a/b.html')).toBe('C:\\app\\templates\\a\\b.html')
  for (const name of ['D:\\secret.html', 'D:secret.html', '\\\\server\\share\\x.html', '..\\x.html', ''])
    expect(onWindows(name)).toBeNull()
})
