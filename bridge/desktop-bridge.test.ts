import { expect, test, vi } from 'vitest'
import { createDesktopBridge } from './desktop-bridge'
import { decode, encode } from './wire'

function fakeConnection() {
  const calls: [string, any][] = []
  const listeners = new Map<string, (payload: any) => void>()
  const bridge = createDesktopBridge({
    request: async (channel, args) => void calls.push([channel, args[0]]),
    message: () => {},
    subscribe: (event, listener) => {
      listeners.set(event, listener)
      return () => void listeners.delete(event)
    },
    unsubscribeAll: () => {},
  })
  return { bridge, calls, listeners }
}

test('a page owns the crawls that it started until shortly after their end', async () => {
  vi.useFakeTimers()
  const { bridge, calls, listeners } = fakeConnection()
  const onFinished = vi.fn()
  const end = bridge.onCrawlingFinished(onFinished)
  await bridge.startCrawling({ type: 'diabetes-claim' } as any)
  await bridge.startCrawling({ type: 'diabetes-claim' } as any)
  const [first, second] = calls.map(([, task]) => task.__runId)
  expect(first).toMatch(/^run_\d+_[a-z0-9]{6}$/)
  expect(second).not.toBe(first)

  const finished = listeners.get('crawling-finished')!
  vi.advanceTimersByTime(4000)
  finished({ id: first })
  finished({ id: 'run_of_another_page' })
  vi.advanceTimersByTime(2000)
  finished({ id: first })
  expect(onFinished.mock.calls.map(([run]) => run.owned)).toEqual([true, false, false])

  end()
  end()
  expect(listeners.size).toBe(0)
  vi.useRealTimers()
})

test('a certificate password never reaches the console', () => {
  const logged = vi.spyOn(console, 'log').mockImplementation(() => {})
  void fakeConnection().bridge.oxygenSubmitClaim({ cert_password: 'secret', claimId: 1 })
  expect(logged).toHaveBeenCalledWith('산소발생기 청구등록 요청:', { claimId: 1 })
  logged.mockRestore()
})

test('encode and decode preserve bytes of every type', () => {
  const bytes = Uint8Array.from({ length: 70_000 }, (_, index) => index % 256)
  const given = {
    buffer: bytes.buffer,
    part: bytes.subarray(5, 9),
    node: Buffer.from('한글'),
    plain: [1, null],
  }
  const arrived = decode<any>(encode(given))
  expect(Buffer.from(arrived.buffer).equals(bytes)).toBe(true)
  expect([...arrived.part]).toEqual([5, 6, 7, 8])
  expect(Buffer.from(arrived.node).toString()).toBe('한글')
  expect(arrived.plain).toEqual([1, null])
})
