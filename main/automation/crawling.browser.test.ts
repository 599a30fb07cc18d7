import { existsSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { FinishedCrawl } from '@bridge'
import { Program } from '../../e2e/program'
import { holdCrawlers } from '../../e2e/start-program'

const { env, release } = holdCrawlers()
let program: Program
beforeAll(async () => {
  program = await Program.start({ env })
  // The lookup reads the insurer's records from it.
  await program.server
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

test('a lookup survives a page reload, and the new page receives its result', async () => {
  await program.page.evaluate((task) => {
    document.title = 'old page'
    void window.DesktopBridge!.startCrawling(task)
    void window.DesktopBridge!.reloadPage()
  }, lookup)
  await program.page.waitForFunction(() => document.title !== 'old page' && !!window.DesktopBridge)
  const result = await program.page.evaluateHandle(() => {
    const finished = new Promise<FinishedCrawl>((resolve) =>
      // The stopped run is reported again, because no page has confirmed it.
      window.DesktopBridge!.onCrawlingFinished((crawl) => !crawl.claimId && resolve(crawl)),
    )
    return { finished }
  })
  const running = await program.page.evaluate(() => window.DesktopBridge!.getRunningCrawls())
  expect(running.map(({ type }) => type)).toEqual(['check-claim'])
  release()
  const finished = await result.evaluate(({ finished }) => finished)
  expect(finished).toMatchObject({ owned: false, targetTab: 'oxygen', result: { success: true } })
  expect(finished.result.data).toEqual({ claimData: [] })
  expect(program.output).not.toContain('demo-only')
})
