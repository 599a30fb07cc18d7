/*
 * Runs two programs against one server and counts the claims that reach a mock insurer. Both
 * append to the same file in a temporary folder, and received reads it back as one entry per line.
 * The second test builds on the first: it expects the 12 lines already there and adds exactly one.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { MOCK_CRAWLERS } from '../main/automation/testing/mock-crawlers'
import { eventually } from './program'
import { startProgram } from './start-program'

/** Two computers of a company send claims to the insurer. */
const folder = mkdtempSync(join(tmpdir(), 'corvanta-insurer-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))
const env = { CORVANTA_CRAWLERS_PAUSE: '200', CORVANTA_CRAWLERS_RECEIVED: join(folder, 'received') }
/**
 * trim drops the final line break, which would otherwise count as an empty entry: "a\nb\n" gives 2
 * entries, not 3.
 */
const received = () => readFileSync(env.CORVANTA_CRAWLERS_RECEIVED, 'utf8').trim().split('\n')

const first = await startProgram({ records: 'year', env, at: '/claim' })
/**
 * The second program gets the address of the first one's server, so both work on the same claims.
 */
const settings = { server: await first.program.server }
const second = await startProgram({
  settings,
  env: { ...env, CORVANTA_CRAWLERS: MOCK_CRAWLERS, CORVANTA_CRAWLERS_PAUSE: '2000' },
  at: '/claim',
})
const both = <T>(work: (computer: typeof first) => Promise<T>) => Promise.all([first, second].map(work))

/** Selects the first patients and returns the button that starts the claims. */
async function choose({ page, button }: typeof first, count: number) {
  await button('자동화 시작').click()
  const choice = page.getByRole('dialog', { name: '청구 자동화 대상 선택' })
  // Claims whose use is not over are not selected.
  await choice.getByLabel('전체 선택').check()
  await choice.getByLabel('전체 선택').uncheck()
  const patients = choice.locator('.row', { hasText: '청구등록' })
  for (let at = 0; at < count; at++) await patients.nth(at).locator('input').first().check()
  await button('청구 시작').click()
  // The button is returned unclicked, so that both computers can be prepared first and then
  // started together. Its label contains the count, so a wrong selection is not found.
  return button(`전체 진행 (${count}명)`)
}

test('claims that two users start at the same time reach the insurer once', async () => {
  const starts = await both((computer) => choose(computer, 12))
  await Promise.all(starts.map((start) => start.click()))
  await both(({ notice }) => notice('청구 자동화가 완료되었습니다').waitFor({ timeout: 220_000 }))
  expect(received()).toHaveLength(12)
  // The length alone would accept one claim sent twice and another one missing.
  expect(new Set(received()).size).toBe(12)
}, 240_000)

test('a claim interrupted on another computer is not sent again without a question', async () => {
  await (await choose(second, 1)).click()
  await eventually(() => received().length === 13, 'the claim')
  // SIGKILL cannot be handled, so the program has no chance to report how the claim ended.
  second.program.process.kill('SIGKILL')
  await (await choose(first, 1)).click()
  // Excluding the only selected claim leaves nothing to process, and the file must still have 13
  // lines.
  await first.dialog('이미 공단에 보낸 청구 1건').getByRole('button', { name: '제외하고 진행' }).click()
  await first.dialog('처리할 환자 없음').waitFor()
  expect(received()).toHaveLength(13)
}, 120_000)
