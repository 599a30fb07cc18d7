/*
 * Checks the helpers that prepare the claim's values, using plain inputs and no browser.
 */
import { expect, test } from 'vitest'
import { buildUploadSteps, getCategoryCode, matchFiles, splitPhone } from './claim-fields'
import { byCategory } from './claim-screen'

test.each([
  ['40 보청기', '40'],
  ['보청기', '60'],
  [undefined, '60'],
])('%s has the code %s', (text, code) => expect(getCategoryCode(text)).toBe(code))

// The number with eight digits fits no pattern and gives empty parts. In the last row, one
// existing part is enough to ignore `phone` completely.
test.each([
  [{ phone: '010-1234-5678' }, ['010', '1234', '5678']],
  [{ phone: '02-1234-5678' }, ['02', '1234', '5678']],
  [{ phone: '02-123-4567' }, ['02', '123', '4567']],
  [{ phone: '031-123-4567' }, ['031', '123', '4567']],
  [{ phone: '1588-1234' }, ['', '', '']],
  [{ phone: '010-1234-5678', phone_number2: '99' }, ['', '99', '']],
])('phone number of %o', (info, parts) =>
  expect(Object.values(splitPhone({ name: '', ...info }))).toEqual(parts),
)

test('hearing aids have seven uploads and their amount in another column', () => {
  expect(buildUploadSteps('40').map(({ button }) => button.slice(-1))).toEqual([
    '1',
    '2',
    '3',
    '4',
    '5',
    '6',
    '7',
  ])
  expect(buildUploadSteps('60').map(({ button }) => button.slice(-1))).toEqual(['1', '3', '4', '6'])
  expect([byCategory('40').AMOUNT, byCategory('60').AMOUNT]).toEqual([
    '#grd_list40_cell_0_11',
    '#grd_list60_cell_0_10',
  ])
})

// The first file only lies in a folder named like a keyword, so it must not match. The last one
// has the same name as the second, but in decomposed letters, and is returned unchanged.
test('files are matched by name, not by folder, also with decomposed Hangul', () => {
  const files = ['C:\\청구서\\기타.pdf', '/tmp/위임장.pdf', '/tmp/위임장.pdf'.normalize('NFD')]
  expect(matchFiles(files, ['청구서', '위임장'])).toEqual(files.slice(1))
})
