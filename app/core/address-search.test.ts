// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ensurePostcodeScript, openPostcodePopup } from './address-search'

const address = 'https://postcode.example/postcode.v2.js'
const scripts = () => [...document.querySelectorAll('script')]
const open = vi.fn()
/**
 * A `function` because the code calls it with `new`, which an arrow function does not allow. The
 * object it returns takes the place of the new instance.
 */
const Postcode = vi.fn(function () {
  return { open }
})

interface Fetched {
  arrives: () => void
  fails: () => void
}
/**
 * Set by each test before a script is added; it may call one of the two events or neither.
 */
let network: (script: Fetched) => void
beforeEach(() => {
  vi.useFakeTimers()
  // No script is fetched; `network` decides the result.
  ;(window as any).happyDOM.settings.handleDisabledFileLoadingAsSuccess = true
  window.corvantaSettings = { postcodeScript: address } as Window['corvantaSettings']
  // `appendChild` inserts the script because `append` would call this replacement again. The
  // handlers are taken off first, so an event of the simulated page cannot reach them and only
  // `network` decides.
  vi.spyOn(document.head, 'append').mockImplementation((...nodes) => {
    const script = nodes[0] as HTMLScriptElement
    const { onload, onerror } = script
    script.onload = script.onerror = null
    document.head.appendChild(script)
    network({
      arrives: () => onload?.call(script, new Event('load')),
      fails: () => (onerror as (event: Event) => void)(new Event('error')),
    })
  })
})
afterEach(() => {
  // A leftover script or service would make the next test skip the loading.
  scripts().forEach((script) => script.remove())
  delete window.daum
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * The service must exist before the load event, since it is checked right after it.
 */
const loads = (script: Fetched) => {
  window.daum = { Postcode: Postcode as any }
  script.arrives()
}
/**
 * Handles the rejection at once, so it does not count as unhandled while the clock is moved on.
 */
const outcome = (promise: Promise<void>) =>
  promise.then(
    () => 'ready',
    (error: Error) => error.message,
  )

test('the script is fetched once and the options are passed on as they are', async () => {
  network = loads
  const options = { oncomplete: vi.fn() }
  await openPostcodePopup(options)
  await openPostcodePopup(options)
  expect(scripts()).toHaveLength(1)
  expect(Postcode).toHaveBeenLastCalledWith(options)
  expect(open).toHaveBeenCalledTimes(2)
})

test.each<[string, typeof network, string]>([
  ['refused', (script) => script.fails(), '주소 검색 스크립트 로드 실패'],
  ['silent', () => {}, '주소 검색 스크립트 로드 시간 초과'],
  ['loaded without the service', (script) => script.arrives(), '주소 검색 스크립트가 준비되지 않았습니다'],
])('a script that is %s', async (_, behaviour, message) => {
  network = behaviour
  const result = outcome(ensurePostcodeScript())
  // The default time limit; only the silent script needs all of it.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await result).toBe(message)
})

test('a script element that does not load within three seconds is replaced', async () => {
  const dead = document.createElement('script')
  dead.setAttribute('src', address)
  document.head.appendChild(dead)
  network = loads
  const result = outcome(ensurePostcodeScript())
  // Readiness is checked every 100 ms until 3000 ms have passed. At 2900 the old element still
  // stands, and at 3100 it has been replaced.
  await vi.advanceTimersByTimeAsync(2900)
  expect(scripts()).toEqual([dead])
  await vi.advanceTimersByTimeAsync(200)
  expect(await result).toBe('ready')
  expect(scripts()).not.toContain(dead)
})
