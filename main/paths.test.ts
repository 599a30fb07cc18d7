/*
 * Checks how the Downloads folder is read from sample answers of `reg query`, including one that
 * is not UTF-8.
 */
import { expect, test } from 'vitest'
import { parseShellFolder } from './paths'

/**
 * Imitates the layout of a found value, with blank lines and a key line around it.
 */
const line = (value: string) =>
  `\r\nHKEY_CURRENT_USER\\Software\r\n    {374DE290}    REG_EXPAND_SZ    ${value}\r\n\r\n`

test.each([
  ['the default', Buffer.from(line('%USERPROFILE%\\Downloads')), 'C:\\Users\\kim\\Downloads'],
  ['on another drive', Buffer.from(line('D:\\My files')), 'D:\\My files'],
  // "다운로드" as a Korean console writes it.
  [
    'under a Korean name',
    Buffer.concat([
      Buffer.from(line('D:\\').trimEnd()),
      Buffer.from('b4d9bfeeb7ceb5e5', 'hex'),
      Buffer.from('\r\n'),
    ]),
    'D:\\다운로드',
  ],
  ['unknown', Buffer.from('ERROR: The system was unable to find the specified registry key'), undefined],
])('the Downloads folder of Windows: %s', (_, answer, folder) => {
  // The environment is passed in, so %USERPROFILE% expands the same way on every machine.
  expect(parseShellFolder(answer, { USERPROFILE: 'C:\\Users\\kim' })).toBe(folder)
})
