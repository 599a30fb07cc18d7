import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { CrawlResult, CrawlTask } from '@bridge'
import { afterAll, expect, test, vi } from 'vitest'
import { runClaim } from './claim-run'
import { sentClaims } from './sent-claims'

const held = vi.hoisted(() => ({ now: false }))
vi.mock('../platform/move-file', async (load) => {
  const { moveFile } = await load<typeof import('../platform/move-file')>()
  return {
    moveFile: (from: string, to: string) =>
      held.now ? Promise.reject(Object.assign(new Error('EPERM'), { code: 'EPERM' })) : moveFile(from, to),
  }
})

const folder = mkdtempSync(join(tmpdir(), 'claim-run-'))
vi.stubEnv('CORVANTA_USER_DATA', folder)
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

const run = (order_id: number, work: (beforeSend: () => Promise<void>) => Promise<CrawlResult>) => {
  const task: CrawlTask = { type: 'diabetes-claim', rental_info: { order_id, company_key: 32 } }
  return runClaim(task, new AbortController().signal, work)
}
const inMemory = () => sentClaims(32).map(({ orderId, confirmed }) => [orderId, confirmed])
const onDisk = () =>
  JSON.parse(readFileSync(join(folder, 'nhis-pw/sent-claims.json'), 'utf8')).claims.map(
    ({ orderId, confirmed }: { orderId: string; confirmed: boolean }) => [orderId, confirmed],
  )

test('the outcome of a claim counts also while another program holds the record of sent claims', async () => {
  const send = (outcome: CrawlResult) => async (beforeSend: () => Promise<void>) => {
    await beforeSend()
    held.now = true
    return outcome
  }
  expect(await run(1, send({ success: true }))).toMatchObject({ outcome: 'done' })
  expect([inMemory(), onDisk()]).toEqual([[['1', true]], [['1', false]]])

  // A claim that can't be recorded is not sent.
  const sent = vi.fn()
  const blocked = await run(2, async (beforeSend) => {
    await beforeSend()
    sent()
    return { success: true }
  })
  expect([blocked.outcome, sent.mock.calls, inMemory()]).toEqual(['not-sent', [], [['1', true]]])
  expect(blocked.error).toMatch(/기록하지 못해 보내지 않았습니다.*다른 프로그램에서 열려 있으면/)

  held.now = false
  const refusal = { success: false, outcome: 'refused', portalSaid: '반려되었습니다.' } as const
  expect(await run(3, send(refusal))).toMatchObject(refusal)
  held.now = false
  await run(4, send({ success: true }))
  expect(onDisk()).toEqual([
    ['1', true],
    ['4', false],
  ])
})
