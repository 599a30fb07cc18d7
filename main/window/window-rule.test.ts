/*
 * Checks where a requested window opens and which addresses may go to the system. Each table row
 * holds a title, the arguments as `window.open` takes them (address, name, features) and the
 * expected rule.
 */
import { expect, test } from 'vitest'
import { isSystemAddress, windowRule } from './window-rule'

test.each<[string, [string, string?, string?], string]>([
  ['an empty window', ['', 'print'], 'child'],
  ['a blob', ['blob:https://corvanta.localhost/1', '_blank'], 'child'],
  ['an issued document', ['https://documents.example/1', 'invoice', 'width=1000,height=800'], 'child'],
  ['a name without a size', ['https://documents.example/1', 'invoice'], 'system'],
  ['a size without a name', ['https://documents.example/1', '_blank', 'width=1000'], 'system'],
  ['a mail address', ['mailto:a@b.example', 'mail', 'width=10'], 'system'],
  ['a local file', ['file:///etc/passwd', 'x', 'width=10'], 'refuse'],
  ['a script', ['javascript:alert(1)'], 'refuse'],
  ['a program scheme', ['ms-msdt:/id'], 'refuse'],
])('%s', (_, asked, expected) => expect(windowRule(...asked)).toBe(expected))

test('only web, mail and telephone addresses leave the program', () => {
  const leaving = [
    'https://a.example',
    'HTTP://a.example',
    'tel:02-123',
    'file:///a',
    'data:,x',
    'a.example',
    '',
  ]
  // The order of the list matters: the first three entries are the ones expected to pass. `HTTP:`
  // passes because parsing a URL lowers the case of its protocol.
  expect(leaving.filter(isSystemAddress)).toEqual(leaving.slice(0, 3))
})
