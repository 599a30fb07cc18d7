/*
 * Starts the program against a mock portal, kills it while a claim is being sent and checks how
 * the restarted program treats that claim. Both starts share one user data folder, which carries
 * the record across the kill. The later steps depend on the claim staying unconfirmed: it is
 * declined, stopped and finally sent again.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ClaimTask } from '@bridge'
import { Program } from '../../e2e/program'
import { startPortal, type MockPortal } from './demo/portal'
import { certificate, patient } from './testing/test-portal'

let portal: MockPortal
let program: Program
const userData = mkdtempSync(join(tmpdir(), 'claims-'))
const start = async () =>
  void (program = await Program.start({ userData, settings: { portal: portal.origin } }))
beforeAll(async () => {
  portal = await startPortal()
  await start()
})
afterAll(async () => {
  await program?.close()
  await portal.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 10 })
})

const claim: ClaimTask = {
  type: 'diabetes-claim',
  claimId: 'run-1',
  ...certificate,
  rental_info: { company_key: 32, order_id: 9, claim_data_id: 4 },
  client_info: { ...patient, diabetesType: '2형', use_start_date: '20260307', payment_days: 90 },
}
/**
 * The claim is passed as an argument because the function runs in the page, where the test's
 * variables don't exist.
 */
const send = () => program.page.evaluate((task) => window.DesktopBridge!.startCrawling(task), claim)

test('a claim that was being sent when the program was killed is listed after the restart', async () => {
  portal.trouble = { send: 'silent' }
  // The kill ends this call without a result, and an unhandled rejection would fail the test run.
  void send().catch(() => {})
  // The kill must come after this request. The claim is recorded as unconfirmed before it is sent,
  // so by now the record exists.
  await vi.waitUntil(() => portal.visits.some(({ path }) => path.endsWith('/send')), { timeout: 60_000 })
  const quit = program.page.getByRole('dialog', { name: '프로그램 종료' })
  await program.page.evaluate(() => window.DesktopBridge!.closeWindow())
  await quit.getByText('홍길동님의 공단 청구가 진행 중입니다.').waitFor()
  await quit.getByRole('button', { name: '취소' }).click()
  program.process.kill('SIGKILL')
  await program.ended
  portal.trouble = {}
  await start()

  const { page } = program
  const sent = () => page.evaluate(() => window.DesktopBridge!.getSentClaims(32))
  expect(await sent()).toMatchObject([{ orderId: '9', claimDataId: '4', confirmed: false }])

  const refused = send()
  const question = page.getByRole('dialog', { name: '이미 보낸 청구' })
  // The first day counts, so 90 days from 7 March end 89 days later, on 4 June.
  await question.getByText('홍길동 · 2026.03.07 ~ 2026.06.04').waitFor()
  await question.getByRole('button', { name: '보내지 않음' }).click()
  expect(await refused).toMatchObject({ outcome: 'not-sent', alreadySent: true })

  // Stopping the run closes its dialog.
  const stopped = send()
  await question.waitFor()
  expect(await page.evaluate(() => window.DesktopBridge!.stopCrawling('run-1'))).toMatchObject({
    success: true,
  })
  await question.waitFor({ state: 'detached' })
  expect(await stopped).toMatchObject({ outcome: 'stopped' })

  const again = send()
  await question.getByRole('button', { name: '다시 보내기' }).click()
  expect(await again).toMatchObject({ outcome: 'done' })
  // The portal is not restarted with the program, so this list covers all four attempts.
  expect(portal.sent).toHaveLength(1)
}, 120_000)
