// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { failureReason } from '../dialogs/failure'
import { savePdf } from './save-pdf'

test('a PDF that cannot be written rejects with the reason from the host', async () => {
  const host = {
    isDesktop: true,
    // Empty base64 text decodes to zero bytes, which still counts as made, so the PDF is not drawn
    // in the page instead.
    printToPDF: async () => ({ success: true, data: '' }),
    saveFile: async () => ({ success: false, error: '드라이브가 연결되어 있지 않습니다.' }),
  }
  Object.assign(window, { DesktopBridge: host })
  const failure = await savePdf('견적서.pdf', '').catch((error: unknown) => error)
  // `saveFile` throws the host's text as a `RefusedPayload`, whose message `failureReason` prefers
  // to the fallback.
  expect(failureReason(failure, '')).toBe('드라이브가 연결되어 있지 않습니다.')
})
