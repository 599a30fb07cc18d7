import { existsSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { FinishedCrawl } from '@bridge'
import { Program } from '../../e2e/program'

let program: Program
beforeAll(async () => {
  program = await Program.start({ env: { CORVANTA_CRAWLERS_PAUSE: '5000' } })
})
afterAll(() => program?.close())

const lookup = {
  type: 'check-claim',
  targetTab: 'oxygen',
  startDate: '2024-01-01',
  endDate: '2024-03-31',
  certificateName: '한빛메디케어',
  cert_password: 'demo-only',
} as const

test('a lookup survives a page reload, and the new page receives its result', async () => {
  await program.page.evaluate((task) => {
    document.title = 'old page'
    void window.DesktopBridge!.startCrawling(task)
    void window.DesktopBridge!.reloadPage()
  }, lookup)
  await program.page.waitForFunction(() => document.title !== 'old page' && !!window.DesktopBridge)
  const crawl = await program.page.evaluate(async () => {
    const bridge = window.DesktopBridge!
    const finished = new Promise<FinishedCrawl>((resolve) => bridge.onCrawlingFinished(resolve))
    const running = await bridge.getRunningCrawls()
    return { running: running.map(({ type }) => type), finished: await finished }
  })
  expect(crawl.running).toEqual(['check-claim'])
  expect(crawl.finished).toMatchObject({ owned: false, targetTab: 'oxygen', result: { success: true } })
  expect(crawl.finished.result.data).toEqual({ claimData: [] })
  expect(program.output).not.toContain('demo-only')
})

test('a page stops its own run; attachments arrive unchanged', async () => {
  const { saved, stopped, result } = await program.page.evaluate(async (task) => {
    const bridge = window.DesktopBridge!
    const files = [{ name: '처방전.pdf', data: new Uint8Array([0, 255, 10]), size: 3 }]
    const saved = await bridge.saveCrawlingFiles({ claimId: 'browser-test', files })
    const run = bridge.startCrawling({ ...task, claimId: 'browser-test' })
    const stopped = await bridge.stopCrawling('browser-test')
    return { saved, stopped, result: await run }
  }, lookup)
  expect(saved).toMatchObject({ success: true, failed: [], files: [{ name: '처방전.pdf', size: 3 }] })
  expect(saved.success && existsSync(saved.files[0].path)).toBe(true)
  expect(stopped).toEqual({ success: true, message: 'claim 크롤링이 중단되었습니다.', category: 'claim' })
  expect(result).toMatchObject({ success: false, cancelled: true })
})
