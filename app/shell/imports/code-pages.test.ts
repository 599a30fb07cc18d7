import * as library from '@e965/xlsx'
import { expect, test } from 'vitest'
import { readAnySheet } from '@bridge/imports/read-sheet'
import { codePages } from './code-pages'

test('an old workbook is decoded with its Korean code page', () => {
  const book = library.utils.book_new()
  library.utils.book_append_sheet(book, library.utils.aoa_to_sheet([['qwerty', 'H-1']]))
  const file: Buffer = library.write(book, { type: 'buffer', bookType: 'biff5' })
  file.set([0xb9, 0xe8, 0xbf, 0xb5, 0xc8, 0xa3], file.indexOf('qwerty'))
  file.writeUInt16LE(949, file.indexOf(Buffer.from([0x42, 0, 2, 0])) + 4)
  library.set_cptable(codePages)
  expect(readAnySheet(library, new Uint8Array(file)).rows[0].cells).toEqual(['배영호', 'H-1'])
})
