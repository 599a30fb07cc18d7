// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { barcodeScannerDetector, judgeRun, type ScannerSettings } from './scanner'

// 130 ms for 13 characters is 10 ms each, well within the limit of 50. Five characters miss the
// minimum of six, and 51 ms per character is just over the limit.
test.each([
  ['a scan', 13, 130, null],
  ['a short one', 5, 50, 'too-short'],
  ['quick typing', 13, 13 * 51, 'too-slow'],
])('%s', (_, length, tookMs, fault) =>
  expect(judgeRun(length, tookMs, { minLength: 6, maxMsPerCharacter: 50 })).toBe(fault),
)

/**
 * Collects what the tests attach, so that no listener hears the scans of the next test. A test may
 * detach its listener earlier, so detaching twice must do no harm.
 */
const undo: (() => void)[] = []
const attach = (settings: ScannerSettings) => {
  const detach = barcodeScannerDetector.attach(settings)
  undo.push(detach)
  return detach
}
/** Types like a scanner; returns false if the last key was withheld from the page. */
function scan(code: string, target: Element = document.body, end = 'Enter') {
  // `dispatchEvent` returns false once a listener has prevented the default. Only the result of
  // the last key is returned.
  let kept = true
  // An empty `end` is filtered out, which imitates a scanner without Enter. With an empty code,
  // only the end key is sent.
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
  // The second code has no end key, so it is still pending here and is reported only when the
  // timers run.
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
  // An Enter with no characters before it is a key press by hand and must still work the button.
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
      // The speed is measured from the time stamps of the events, so these must follow the fake
      // clock.
      Object.defineProperty(event, 'timeStamp', { value: Date.now() })
      // A dispatched key enters no text by itself. The test adds the character as a browser would,
      // unless the key was withheld.
      if (field.dispatchEvent(event) && key !== 'Enter') field.value += key
    }
  }
  field.value = '3'
  const released = vi.fn()
  field.addEventListener('keyup', released)
  const release = () => field.dispatchEvent(new KeyboardEvent('keyup', { key: 'Enter', bubbles: true }))
  type('8801234567890', 5)
  release()
  // The release of a withheld Enter is withheld too, since some fields act on it. The next Enter,
  // pressed alone, gets through with its release.
  expect(released).not.toHaveBeenCalled()
  scan('', field)
  release()
  expect(released).toHaveBeenCalledOnce()
  expect([field.value, onScan.mock.calls]).toEqual(['3', [['8801234567890']]])
  // 80 ms per character is below the pause of 100 ms but above a scanner's 50 ms, so the digits
  // form one burst with no quick keys and stay as typed.
  type('01012345678', 80)
  field.dataset.takesScans = ''
  type('OXY-001', 5)
  // The marked field takes the code in place of its whole text, and the listener is not told: its
  // count stays at 1.
  expect([field.value, onScan.mock.calls.length]).toEqual(['OXY-001', 1])
})

test.each([
  ['a button', '<button></button>', '', false],
  ['a table row', '<table><tbody><tr tabindex="0"></tr></tbody></table>', '', false],
  ['a text field', '<input value="메모 ">', '메모 OXY-H-0007', true],
  ['a search box', '<input role="searchbox" value="OXY-H-0006">', 'OXY-H-0007', true],
  ['a barcode field', '<p data-takes-scans><input value="OXY-H-0006"></p>', 'OXY-H-0007', true],
  ['an amount', '<input data-amount value="12,000">', '12,000', false],
  ['a list', '<select><option>전체</option><option>O</option></select>', '전체', false],
])('a scan into %s', (_, html, value, isEnterKept) => {
  document.body.innerHTML = html
  const target = document.querySelector<HTMLInputElement>('input, select, button, tr')!
  // Plays the part of the browser: an input gains each character, and the list jumps to the option
  // that begins with `O`.
  target.addEventListener('keydown', ({ key }) => {
    if (target.matches('input') && key !== 'Enter') target.value += key
    if (target.matches('select') && key === 'O') target.value = 'O'
  })
  // The scan comes first in the array, so the value is read after it. A table row has no value and
  // counts as empty.
  expect([scan('OXY-H-0007', target), target.value ?? '']).toEqual([isEnterKept, value])
})

test('a search box holds only the last scan of a scanner without Enter', () => {
  const search = document.querySelector('input')!
  search.role = 'searchbox'
  search.addEventListener('keydown', ({ key }) => key === 'Enter' || (search.value += key))
  for (const code of ['OXY-H-0007', 'OXY-H-0008']) {
    scan(code, search, '')
    // Longer than the pause that ends a burst. Without it both codes would run together as one
    // scan.
    vi.advanceTimersByTime(400)
  }
  scan('', search)
  expect(search.value).toBe('OXY-H-0008')
})

test('a search box gets the scanned letters in Hangul mode, too', () => {
  const search = document.querySelector('input')!
  search.role = 'searchbox'
  // What the Hangul input method would have left in the box. The scan must replace it, not add to
  // it.
  search.value = 'ㅐㅌㅛ-0007'
  for (const code of ['KeyO', 'KeyX', 'KeyY', 'Minus', 'Digit0', 'Digit0', 'Digit0', 'Digit7']) {
    // The key says only `Process`, so the letter comes from `code` and its case from Shift: `KeyO`
    // with Shift gives `O`. The repeated zeros all count, because only a later arrival under its
    // real key replaces a `Process`.
    const typed = { key: 'Process', code, shiftKey: code.startsWith('Key'), isComposing: true }
    search.dispatchEvent(new KeyboardEvent('keydown', { ...typed, bubbles: true }))
  }
  scan('', search)
  expect(search.value).toBe('OXY-0007')
})

test('keys at the speed of a person reach their button', () => {
  const button = document.querySelector('button')!
  // At 90 ms apart the four characters are long enough for a scan on a button, but none is quick,
  // so even the space and the Enter get through. `H-1` has only three characters, but they arrive
  // at once and are withheld.
  const kept = ['O', 'X', 'Y', ' ', 'Enter'].map((key) => {
    vi.advanceTimersByTime(90)
    return scan('', button, key)
  })
  expect(kept).toEqual([true, true, true, true, true])
  expect(scan('H-1', button)).toBe(false)
})

// Only Enter and Tab can end a scan, so an Escape right after one is left alone.
test('Escape after quick typing reaches the page', () => {
  scan('20260701', document.querySelector('input')!, 'Tab')
  expect(scan('', document.querySelector('button')!, 'Escape')).toBe(true)
})

test('a listener hears nothing while it is covered', () => {
  const onScan = vi.fn()
  let isActive = false
  // `isActive` is asked again at each scan, so the same listener starts to hear without being
  // attached anew.
  attach({ onScan, inFields: true, isActive: () => isActive })
  const targets = [document.body, document.querySelector('input')!]
  for (const target of targets) scan('8801234567890', target)
  expect(onScan).not.toHaveBeenCalled()
  isActive = true
  for (const target of targets) scan('8801234567890', target)
  expect(onScan).toHaveBeenCalledTimes(2)
})

test('a scan into a list restores the chosen option, and the page learns only of a typed one', () => {
  const onScan = vi.fn()
  attach({ onScan, inFields: true })
  document.body.innerHTML = '<select><option>빨강</option><option>8호</option></select>'
  const list = document.querySelector('select')!
  const changes: string[] = []
  list.addEventListener('change', () => changes.push(list.value))
  // As the browser does.
  list.addEventListener('keydown', ({ key }) => {
    if (key !== '8') return
    list.value = '8호'
    list.dispatchEvent(new Event('change', { bubbles: true }))
  })
  scan('8801234567890', list)
  // The first 8 had already selected `8호`. The scan puts `빨강` back and drops the change that was
  // held, so the page never hears of it.
  expect([list.value, changes, onScan.mock.calls]).toEqual(['빨강', [], [['8801234567890']]])
  scan('', list, '8')
  // A single 8 is no scan: after the pause the held change is sent on, and the option stays.
  vi.advanceTimersByTime(100)
  expect([list.value, changes]).toEqual(['8호', ['8호']])
})

test('pausing and replacing a listener can be undone in any order and twice', () => {
  const order = vi.fn()
  const item = vi.fn()
  attach({ onScan: order })
  const resumeFirst = barcodeScannerDetector.pause()
  const resumeSecond = barcodeScannerDetector.pause()
  resumeFirst()
  // Calling the same resume twice must count once. Otherwise it would also lift the second pause,
  // and the scan below would be reported.
  resumeFirst()
  scan('8801234567890')
  expect(order).not.toHaveBeenCalled()
  resumeSecond()
  scan('8801234567890')
  expect(order).toHaveBeenCalledOnce()

  // The newer listener takes the scans alone. Once it is detached the older one hears them again,
  // which makes two for `order` and one for `item`.
  const detachItem = attach({ onScan: item })
  scan('8801234567890')
  detachItem()
  scan('8801234567890')
  expect([order.mock.calls.length, item.mock.calls.length]).toEqual([2, 1])
})
