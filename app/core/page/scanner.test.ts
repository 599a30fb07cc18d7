// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { barcodeScannerDetector, judgeRun, type ScannerSettings } from './scanner'

test.each([
  ['a scan', 13, 130, null],
  ['a short one', 5, 50, 'too-short'],
  ['quick typing', 13, 13 * 51, 'too-slow'],
])('%s', (_, length, tookMs, fault) =>
  expect(judgeRun(length, tookMs, { minLength: 6, maxMsPerCharacter: 50 })).toBe(fault),
)

const undo: (() => void)[] = []
const attach = (settings: ScannerSettings) => {
  const detach = barcodeScannerDetector.attach(settings)
  undo.push(detach)
  return detach
}
/** Types like a scanner; returns false if the last key was withheld from the page. */
function scan(code: string, target: Element = document.body, end = 'Enter') {
  let kept = true
  for (const key of [...code, end].filter(Boolean)) {
    kept = target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  }
  return kept
}

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = '<input /><div contenteditable="true"></div><button></button>'
})
afterEach(() => {
  undo.splice(0).forEach((detach) => detach())
  vi.useRealTimers()
})

test('a scan is reported at its end key or after a pause', () => {
  const onScan = vi.fn()
  attach({ onScan })
  scan('8801234567890')
  scan('8809999999999', document.body, '')
  expect(onScan.mock.calls).toEqual([['8801234567890']])
  vi.runAllTimers()
  expect(onScan).toHaveBeenLastCalledWith('8809999999999')
})

test('keys typed into a field stay there, those of a scan are withheld from the page', () => {
  const onScan = vi.fn()
  attach({ onScan, swallowKeys: true })
  expect(scan('8801234567890', document.querySelector('input')!)).toBe(true)
  expect(scan('8801234567890', document.querySelector('[contenteditable]')!)).toBe(true)
  expect(onScan).not.toHaveBeenCalled()
  expect(scan('', document.querySelector('button')!)).toBe(true)
  expect(scan('8801234567890', document.querySelector('button')!)).toBe(false)
  expect(onScan).toHaveBeenCalledOnce()
})

test('a scan into a field is reported and the field restored; fast typing is no scan', () => {
  const onScan = vi.fn()
  attach({ onScan, inFields: true })
  const field = document.querySelector('input')!
  /** `pace`: milliseconds per character. */
  function type(text: string, pace: number) {
    for (const key of [...text, 'Enter']) {
      const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
      vi.advanceTimersByTime(pace)
      Object.defineProperty(event, 'timeStamp', { value: Date.now() })
      if (field.dispatchEvent(event) && key !== 'Enter') field.value += key
    }
  }
  field.value = '3'
  type('8801234567890', 5)
  expect([field.value, onScan.mock.calls]).toEqual(['3', [['8801234567890']]])
  type('01012345678', 80)
  field.dataset.takesScans = ''
  type('9', 5)
  type('OXY-001', 5)
  expect([field.value, onScan.mock.calls.length]).toEqual(['3010123456789OXY-001', 1])
})

test('a scan into a list restores the chosen option', () => {
  const onScan = vi.fn()
  attach({ onScan, inFields: true })
  const list = document.createElement('select')
  list.innerHTML = '<option>빨강</option><option>8호</option>'
  document.body.append(list)
  const chosen: string[] = []
  list.addEventListener('change', () => chosen.push(list.value))
  list.addEventListener('keydown', ({ key }) => key === '8' && (list.value = '8호'))
  scan('8801234567890', list)
  expect([chosen, onScan.mock.calls]).toEqual([['빨강'], [['8801234567890']]])
  list.remove()
})

test('pausing and replacing a listener can be undone in any order and twice', () => {
  const order = vi.fn()
  const item = vi.fn()
  attach({ onScan: order })
  const resumeFirst = barcodeScannerDetector.pause()
  const resumeSecond = barcodeScannerDetector.pause()
  resumeFirst()
  resumeFirst()
  scan('8801234567890')
  expect(order).not.toHaveBeenCalled()
  resumeSecond()
  scan('8801234567890')
  expect(order).toHaveBeenCalledOnce()

  const detachItem = attach({ onScan: item })
  scan('8801234567890')
  detachItem()
  scan('8801234567890')
  expect([order.mock.calls.length, item.mock.calls.length]).toEqual([2, 1])
})
