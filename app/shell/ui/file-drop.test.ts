/*
 * Checks how `sortDelivery` splits files by type, size and name ending, with a limit of 10 bytes
 * in each case.
 */
import { expect, test } from 'vitest'
import { sortDelivery } from './file-drop'

const file = (name: string, type: string, size = 1) => new File(['x'.repeat(size)], name, { type })
const image = file('신분증.png', 'image/png')
/**
 * Its 20 bytes exceed the limit, which also keeps the small image out of `taken`.
 */
const large = file('처방전.pdf', 'application/pdf', 20)
const text = file('메모.txt', 'text/plain')
const nameless = file('서류', '')
/**
 * Without a type, only the name can match, whatever its case.
 */
const workbook = file('목록.XLSX', '')

test.each([
  ['by type', [image, text, nameless], 'image/*, application/pdf', [image], [], [text, nameless]],
  ['only if none is too large', [image, large], 'image/*,application/pdf', [], [large], []],
  ['by extension', [workbook, image], '.xlsx,.xls', [workbook], [], [image]],
])('dropped files are accepted %s', (_, files, accept, taken, tooLarge, refused) =>
  expect(sortDelivery(files, accept, 10)).toEqual({ taken, tooLarge, refused }),
)
