/*
 * Checks the fault text for an attachment while a mocked `readFile` throws the queued error codes
 * one by one.
 */
import { expect, test, vi } from 'vitest'
import { unreadableFiles } from './attachments'

const codes = vi.hoisted((): string[] => [])
vi.mock('node:fs/promises', async (load) => ({
  ...(await load<object>()),
  readFile: async () => {
    // Once the queue is empty the read succeeds, so two EBUSY codes need a third attempt.
    const code = codes.shift()
    if (code) throw Object.assign(new Error(code), { code })
    return Buffer.from('png')
  },
}))

test.each([
  ['held by a virus scanner for a moment', ['EBUSY', 'EBUSY'], ''],
  ['deleted', ['ENOENT'], '첨부 파일을 읽을 수 없습니다: 신분증.png (파일이 없습니다)'],
])('an attachment that is %s', async (_, failures, fault) => {
  codes.push(...failures)
  expect(await unreadableFiles(['/temp/신분증.png'])).toBe(fault)
})
