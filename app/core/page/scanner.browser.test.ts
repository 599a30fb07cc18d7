/*
 * Tries scans in a real browser page, where focus, selection, form submission and Hangul
 * composition behave as they do for users. `show` replaces the element under test and starts a new
 * event log, keys are then sent to the focused control, and `state` returns its content with the
 * log. The tests share one page, so each must call `show` before it sends keys.
 */
import { expect, test } from 'vitest'
import { startPage } from '@/testing/start-page'

const { page, scan } = await startPage()

/** Shows one element, focuses its control, and notes the changes and the Enter that reach the page. */
async function show(html: string) {
  // Quicker keys would continue the last ones.
  await page.waitForTimeout(150)
  // The function runs inside the browser and cannot see variables of the test, so the markup is
  // passed as an argument.
  await page.evaluate((html) => {
    document.querySelector('.tried')?.remove()
    document.body.insertAdjacentHTML('beforeend', `<form class="tried">${html}</form>`)
    const form = document.querySelector('.tried')!
    // Kept on the window because `state` reads it in a later, separate call.
    const events: string[] = ((window as any).events = [])
    for (const type of ['click', 'submit', 'change'])
      form.addEventListener(type, (event) => (event.preventDefault(), events.push(type)))
    // Listens while the event bubbles, so an Enter withheld by the scanner's capturing listener is
    // never noted.
    form.addEventListener(
      'keydown',
      (event) => (event as KeyboardEvent).key === 'Enter' && events.push('Enter'),
    )
    const control = form.querySelector<HTMLInputElement>('input, textarea, select, button, [tabindex]')!
    control.focus()
    // Selects the old text, so typed keys replace it. Buttons, rows and paragraphs have no
    // `select`.
    control.select?.()
  }, html)
}
const state = () =>
  page.evaluate(() => {
    // Rows and editable paragraphs have no `value`; their text is compared instead.
    const { value, textContent } = document.activeElement as HTMLInputElement
    return [value ?? textContent, (window as any).events.join(' ')]
  })

const CODE = 'OXY-H-0007'
// The last two columns are the content and the events after the scan. `Enter change submit` means
// that the Enter kept its effect: the browser reports the change and then submits the form.
test.each([
  ['a button', '<button value="확인"></button>', '확인', ''],
  ['a row', '<table><tr tabindex="0"><td>행</td></tr></table>', '행', ''],
  ['a text field', '<input value="메모"><button></button>', CODE, ''],
  ['a text', '<p contenteditable tabindex="0"></p>', CODE, ''],
  ['a search box', '<input role="searchbox" value="OXY-H-0006">', CODE, 'Enter change submit'],
  ['a barcode field', '<p data-takes-scans><input value="OXY-H-0006"></p>', CODE, ''],
  ['an amount', '<input inputmode="numeric" value="12,000">', '12,000', ''],
  ['a telephone number', '<input type="tel" value="010-1234-5678">', '010-1234-5678', ''],
  ['an amount on a sheet', '<p contenteditable inputmode="numeric" tabindex="0">12,000</p>', '12,000', ''],
  ['a list', '<select><option>X</option><option>O</option></select>', 'X', ''],
  ['a typed column', '<table><td data-typed><input></td></table>', CODE, 'Enter change submit'],
  ['a password', '<input type="password">', CODE, 'Enter change submit'],
])('a scan into %s', async (_, html, value, events) => {
  await show(html)
  await scan(CODE)
  expect(await state()).toEqual([value, events])
  // The other elements are tried again without an end key. The wait exceeds the 100 ms pause after
  // which such a scan is completed.
  if (!/search|takes-scans|password|typed/.test(html)) return
  await show(html)
  await scan(CODE, '')
  await page.waitForTimeout(200)
  expect((await state())[0]).toBe(value)
})

test('a letter typed by hand selects in a list, and a field typed after a scan is replaced', async () => {
  await show('<select><option>X</option><option>O</option></select>')
  await page.keyboard.press('O')
  // The change is held back until the pause shows that no scan follows, hence the polling.
  await expect.poll(state).toEqual(['O', 'change'])
  await show('<input inputmode="numeric" value="20">')
  await scan('8801234567890')
  // The scan gives the field back its `20` together with the selection, so the 3 replaces it. With
  // the selection lost, the 3 would be added to the old number.
  await page.keyboard.press('3')
  expect((await state())[0]).toBe('3')
})

test('in Hangul mode a barcode field gets the letters of the keys, and each digit once', async () => {
  await show('<input data-takes-scans>')
  const keyboard = await page.context().newCDPSession(page)
  // Every key carries its own time, 8 ms after the one before, so the measured speed does not
  // depend on how fast the test runs.
  let timestamp = Date.now() / 1000
  const press = (key: string, code: string, text?: string, modifiers = 0) =>
    keyboard.send('Input.dispatchKeyEvent', {
      type: text ? 'keyDown' : 'rawKeyDown',
      key,
      code,
      text,
      modifiers,
      timestamp: (timestamp += 0.008),
      windowsVirtualKeyCode: text ? text.charCodeAt(0) : 229,
    })
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
  // H and C arrive as `Process` with Shift and are read from their key codes. The 5 that ends the
  // syllable arrives twice, and its second arrival replaces the first, which leaves `HC500-2`.
  const sent = [
    press('Process', 'KeyH', undefined, 8),
    compose('ㅗ'),
    press('Process', 'KeyC', undefined, 8),
    keyboard.send('Input.insertText', { text: 'ㅗ' }),
    compose('ㅊ'),
    press('Process', 'Digit5'),
    keyboard.send('Input.insertText', { text: 'ㅊ' }),
    press('5', 'Digit5', '5'),
    ...['0', '0'].map((digit) => press(digit, 'Digit0', digit)),
    press('-', 'Minus', '-'),
    press('2', 'Digit2', '2'),
    press('Enter', 'Enter', '\r'),
  ]
  // The commands were already sent in the order of the array; waiting for each in turn would slow
  // the burst.
  await Promise.all(sent)
  expect((await state())[0]).toBe('HC500-2')
})
