import type { Page } from 'playwright-core'

/** Opens an external page. Fails if the server responds with an error page. */
export async function openAddress(page: Page, address: unknown, limit: number) {
  if (!/^https?:\/\//i.test(String(address))) throw new Error('허용되지 않는 URL 형식입니다.')
  const failed = (description: string, code: string | number) =>
    new Error(`페이지 로드 실패: ${description} (코드: ${code})`)
  let status = 200
  page.on('response', (reply) => {
    if (reply.request().isNavigationRequest() && reply.frame() === page.mainFrame()) status = reply.status()
  })
  try {
    await page.goto(String(address), { waitUntil: 'load', timeout: limit })
  } catch (error) {
    const { name, message } = error as Error
    const code = /net::(ERR_\w+)/.exec(message)?.[1] ?? name
    // The page may still be usable after a timeout, or after it redirected itself.
    if (code === 'ERR_ABORTED') await page.waitForLoadState('load', { timeout: 2000 }).catch(() => {})
    else if (name !== 'TimeoutError') throw failed('페이지를 열 수 없습니다.', code)
    if (page.url() === 'about:blank') throw failed('페이지가 열리지 않았습니다.', code)
  }
  if (status >= 400) throw failed('서버가 오류 페이지를 보냈습니다.', status)
}
