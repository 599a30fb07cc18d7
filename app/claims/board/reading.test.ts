import { expect, test, vi } from 'vitest'
import { reading } from './reading'

test('loading the next order clears the value of the last one, also if it fails', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const read = vi.fn(async () => 'D-547')
  const battery = reading<string | null>('배터리', null, read)
  await battery.load()
  expect(battery).toMatchObject({ phase: 'read', value: 'D-547' })
  read.mockRejectedValueOnce(new Error('서버가 쉬는 중입니다.'))
  const next = battery.load()
  expect(battery).toMatchObject({ phase: 'loading', value: null })
  await next
  expect(battery).toMatchObject({ phase: 'error', value: null, reason: expect.any(String) })
})
