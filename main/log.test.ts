/*
 * Writes lines with names and secrets through the real log, then compares the stored file with
 * what the console received.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { keepOutOfLogFile, log } from './log'

test('the log file contains no patient names and no secrets; the console shows the names', () => {
  const folder = mkdtempSync(join(tmpdir(), 'log-'))
  // Sends the log file to the temporary folder, since the log asks for its folder at each write.
  vi.stubEnv('CORVANTA_USER_DATA', folder)
  const shown = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Only this name is registered. '김하늘' below disappears because it is part of a document's file
  // name, while the folder '내 문서' stays.
  keepOutOfLogFile('홍길동')
  log.warn('공단', '홍길동 님은 이미 청구되었습니다.')
  log.warn(
    '',
    '저장 실패:',
    new Error("EACCES: permission denied, open 'C:\\\\내 문서\\\\김하늘 계약서.pdf'"),
  )
  log.warn('Window', '열기 실패: https://bill.example/view?id=7&certKey=secret-2 (800101-2234567)')
  // These values are hidden because of their keys, whatever they contain.
  log.warn('Bridge', '실패:', {
    cert_password: 'secret-1',
    bankAccountPwd: 'secret-1',
    resident_number: '600101-1234567',
  })

  const stored = readFileSync(join(folder, 'logs/main.log'), 'utf8')
  expect(stored).not.toMatch(/홍길동|김하늘|secret-1|secret-2|600101|2234567/)
  expect(stored).toContain('○○○ 님은 이미 청구되었습니다.')
  expect(stored).toContain('내 문서')
  expect(shown.mock.calls[0][0]).toContain('홍길동')
  vi.unstubAllEnvs()
})
