/*
 * Checks the search for diseases and which code stays or appears when a disease name is typed.
 */
import { expect, test } from 'vitest'
import { codeAfterTyping, searchDiseases } from './disease-list'

test('suggestions ignore blanks', () => {
  expect(searchDiseases('name', '만성폐').map(({ code }) => code)).toContain('J449902')
})

// Columns: title, old name, old code, typed name, expected code. J449 stays in the last case
// because the list does not give it to the old name.
test.each([
  ['a fragment of another name', '상세불명의 심부전', 'I50900', '만성폐', ''],
  ['a listed name', '만성폐', '', '심장성 천식', 'I50103'],
  ['the same name with other blanks', '상세불명의 심부전', 'I50900', '상세불명의심부전', 'I50900'],
  [
    'a correction beside a code from a prescription',
    '만성 폐쇄성 폐질횐',
    'J449',
    '만성 폐쇄성 폐질환',
    'J449',
  ],
])('%s', (_, diseaseName, diseaseCode, typed, code) =>
  expect(codeAfterTyping({ diseaseName, diseaseCode }, typed)).toBe(code),
)
