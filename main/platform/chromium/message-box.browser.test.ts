/*
 * Opens eight message boxes at once in a headless browser and checks that none answers by itself
 * during ten seconds, then ends them through one shared signal.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ChromiumPlatform } from './index'

const platform = new ChromiumPlatform()
beforeAll(() => void Object.assign(process.env, { CORVANTA_HEADLESS: '1', CORVANTA_DEBUG_PORT: '' }))
afterAll(() => platform.close())

test('message boxes stay open until they are answered, even if many open at once', async () => {
  const over = new AbortController()
  const answered: number[] = []
  const box = {
    type: 'question',
    title: '확인',
    message: '계속할까요?',
    buttons: ['예', '아니요'],
    cancelId: 1,
  } as const
  const asked = Array.from({ length: 8 }, () =>
    platform
      .messageBox({ ...box, buttons: [...box.buttons] }, over.signal)
      .then(({ response }) => answered.push(response)),
  )
  await new Promise((resolve) => setTimeout(resolve, 10_000))
  expect(answered).toEqual([])
  // One abort ends all eight boxes. Each resolves with `cancelId`, so `answered` holds eight times
  // 1, the index of '아니요'.
  over.abort()
  await Promise.all(asked)
  expect(answered).toEqual(Array(8).fill(1))
}, 60_000)
