/*
 * Walks through a component gallery on one browser page that is opened when the module loads. The
 * tests share that page and run in order, so each one meets the zoom, section and focus that the
 * one before has left. The tests up to the date test stay in the dialogs section and close or
 * remove what they open, while the later ones load their own section first. Effects that may come
 * late are awaited by polling or waiting locators; plain counts and values are read right after an
 * action and must already be right.
 */
import { expect, test } from 'vitest'
import { faintTexts } from '@/testing/faint-texts'
import { startDevPage } from '@/testing/start-page'

/** Tests the shared components in a real browser: popup positions, Escape, focus. */
const { browser, origin } = await startDevPage()
/**
 * Reports a preference for reduced motion to the page, so that components which honour it do not
 * move while their positions are measured.
 */
const page = await browser.newPage({ viewport: { width: 1400, height: 900 }, reducedMotion: 'reduce' })
await page.goto(`${origin}/gallery?section=dialogs`)

/**
 * The quoted text matches a whole label, so "100%" finds just that zoom button. The default also
 * resets the zoom of 120 % that the last run of the popup test leaves behind.
 */
async function openFrame(zoom = '100%') {
  await page.click(`text="${zoom}"`)
  await page.click('[data-test=frame]')
  await page.waitForSelector('.modal-content')
}

/**
 * The box is null for an element that is not visible, so measuring a hidden popup fails the test
 * at once.
 */
const box = async (selector: string) => (await page.locator(selector).boundingBox())!

test.each([70, 100, 120])(
  'popups open at their fields at %d %% page zoom, also inside a frame',
  async (zoom) => {
    await openFrame(`${zoom}%`)
    for (const [field, popup] of [
      ['[data-test=date]', '.DatePopup'],
      ['[data-test=select]', '.OptionList'],
    ]) {
      await page.click(field)
      await page.waitForSelector(popup)
      const [at, shown] = [await box(field), await box(popup)]
      expect(Math.abs(shown.x - at.x), popup).toBeLessThan(2)
      // The popup starts 4 px below the field, and that gap grows with the zoom: 2.8 px at 70 %,
      // 4.8 px at 120 %. The tolerance of 2 px absorbs rounding.
      expect(Math.abs(shown.y - (at.y + at.height + (4 * zoom) / 100)), popup).toBeLessThan(2)
      // The first Escape may close only the popup. The frame has to stay, because the next field
      // of the loop is inside it; the Escape after the loop closes the frame.
      await page.keyboard.press('Escape')
      expect(await page.locator(popup).count()).toBe(0)
    }
    await page.keyboard.press('Escape')
  },
)

test('Escape closes the topmost layer and restores the focus', async () => {
  await openFrame()
  // These counts do not wait, so a layer has to be gone, or there, by the time the key press or
  // click returns.
  const shown = async () => ({
    frames: await page.locator('.modal-content').count(),
    calendar: await page.locator('.DatePopup').count(),
    question: await page.locator('.MessageDialog').count(),
  })
  const focused = () => page.evaluate(() => (document.activeElement as HTMLElement).innerText?.trim())

  await page.fill('[data-test=date]', '20240229')
  await page.click('[data-test=date]')
  expect(await shown()).toEqual({ frames: 1, calendar: 1, question: 0 })
  await page.keyboard.press('Escape')
  expect(await shown()).toEqual({ frames: 1, calendar: 0, question: 0 })

  await page.click('[data-test=inner]')
  expect(await shown()).toMatchObject({ frames: 2 })
  await page.keyboard.press('Escape')
  // With the inner frame closed, the focus is back on the button in the outer frame, not on the
  // body.
  expect([await shown(), await focused()]).toEqual([{ frames: 1, calendar: 0, question: 0 }, '안쪽 창'])

  await page.click('.modal-content >> text=삭제')
  expect([await shown(), await focused()]).toEqual([{ frames: 1, calendar: 0, question: 1 }, '취소'])
  // Two Tabs end on the button where they began, so the focus circles within the question and does
  // not reach the frame behind it.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  expect(await focused()).toBe('취소')
  await page.keyboard.press('Escape')
  expect([await shown(), await focused()]).toEqual([{ frames: 1, calendar: 0, question: 0 }, '삭제'])
  // The eight typed digits have become a written date and outlived every layer closed since, among
  // them the calendar of the field.
  expect(await page.inputValue('[data-test=date]')).toBe('2024-02-29')

  await page.keyboard.press('Escape')
  expect([await shown(), await focused()]).toEqual([
    { frames: 0, calendar: 0, question: 0 },
    '큰 창 (ModalPage)',
  ])
})

// In the key lists, a plain name is pressed and released, "+" holds a key down, "-" lets it go,
// and a number waits that many milliseconds. A repeated "+Enter" reaches the page as an automatic
// repeat, as from a key that is held.
test.each([
  ['the Enter that has opened it', []],
  ['a quick second Enter', ['Enter']],
  ['a held Enter', ['+Enter', 600, '+Enter', '+Enter', '-Enter']],
  ['the text and Enter of the next field', [300, '3', '4', 100, 'Enter']],
])('a message is not closed by %s', async (_, keys) => {
  // Passed as a string, the import is resolved by the browser against the page's origin and not
  // rewritten by the test runner.
  const core = await page.evaluateHandle<any>(`import('/core/index.ts')`)
  await core.evaluate(({ $dialog }) => {
    const field = document.querySelector('#app')!.appendChild(document.createElement('input'))
    // The field is removed only after the alert has been answered, so its presence in the page
    // tells that the message is still open.
    field.addEventListener('keydown', async ({ key }) => {
      if (key !== 'Enter') return
      await $dialog.alert('error', '수정 실패')
      field.remove()
    })
    field.focus()
  })
  await page.keyboard.press('Enter')
  for (const key of keys) {
    if (typeof key === 'number') await page.waitForTimeout(key)
    else if (key[0] === '+') await page.keyboard.down(key.slice(1))
    else if (key[0] === '-') await page.keyboard.up(key.slice(1))
    else await page.keyboard.press(key)
  }
  // The button gets the focus once the message accepts an answer. Waiting for that separates the
  // keys that must be ignored from the Enter below, which must close the message.
  await page.locator('.MessageDialog button:focus').waitFor()
  expect(await page.locator('#app > input').count()).toBe(1)
  await page.keyboard.press('Enter')
  await page.locator('#app > input').waitFor({ state: 'detached' })
})

test('Space and shortcuts are no typing: a message keeps the focus on its button', async () => {
  const message = page.locator('.MessageDialog')
  await page.getByRole('button', { name: '삭제 확인' }).focus()
  await page.keyboard.press('Space')
  await message.waitFor()
  await message.locator('button:focus').waitFor()
  // A shortcut with Control is not typing, so it must not take the focus off the button as typed
  // text may.
  await page.keyboard.press('Control+c')
  expect(await message.locator('button:focus').count()).toBe(1)
  // Space may be ignored at first, so it is pressed until the message is gone. After four presses
  // in vain the fifth round fails, which keeps the loop finite.
  for (let presses = 0; await message.count(); presses++) {
    expect(presses).toBeLessThan(4)
    await page.keyboard.press('Space')
    await page.waitForTimeout(350)
  }
})

// The columns are the keys and the values that the list reports as changes. For "a word", "2",
// "20" and "202" all match 2027년 first, and only "2026" moves on, which gives two changes; the
// pause of 400 ms does not start a new word. A repeated "2" steps to the next match instead.
test.each([
  ['a scan', ['2013456789', 'Enter'], []],
  ['a scan without Enter', ['2013456789'], []],
  ['a scan that ends with Tab', ['2013456789', 'Tab'], []],
  ['a character', ['2'], ['2027년']],
  ['a word', ['2', 150, '0', 400, '2', 150, '6'], ['2027년', '2026년']],
  ['a quickly typed word', ['10'], ['10개']],
  ['a repeated character', ['2', 150, '2'], ['2027년', '2026년']],
  ['a character and Tab', ['1', 'Tab'], ['1개']],
  ['a character and an arrow key', ['2', 'ArrowDown'], ['2027년', '2026년']],
])('what %s selects in a closed list', async (_, keys, selected) => {
  await page.evaluate(() => {
    const list = document.querySelector('#app')!.appendChild(document.createElement('select'))
    for (const text of ['전체', '2027년', '2026년', '1개', '10개']) list.add(new Option(text))
    const changes: string[] = []
    list.onchange = () => changes.push(list.value)
    list.focus()
    // Functions run by evaluate share no variables, so the list and its log are kept on the window
    // for the second call.
    Object.assign(window, { list, changes })
  })
  // A string of digits is sent without waiting between the keys, as fast as a scanner would. Speed
  // alone does not make a scan: "10" comes in the same way and still selects 10개.
  for (const key of keys) {
    if (typeof key === 'number') await page.waitForTimeout(key)
    else if (/^\d/.test(key)) await Promise.all([...key].map((digit) => page.keyboard.press(digit)))
    else await page.keyboard.press(key)
  }
  // Gives a delayed selection time to happen, so that an empty log really means that nothing was
  // selected.
  await page.waitForTimeout(400)
  const found = await page.evaluate(() => {
    const { list, changes } = window as unknown as { list: HTMLSelectElement; changes: string[] }
    list.remove()
    return { changes, value: list.value }
  })
  expect(found).toEqual({ changes: selected, value: selected.at(-1) ?? '전체' })
})

test('a date that does not exist stays in its field; the arrow keys choose one', async () => {
  await openFrame()
  const field = page.locator('[data-test=date]')
  // The first date exists and is accepted. 2023 is no leap year, so the second does not, yet it
  // must stay as typed and neither be cleared nor fall back to the first.
  for (const typed of ['20240227', '2023-02-29']) {
    await field.fill(typed)
    await field.press('Enter')
  }
  expect(await field.inputValue()).toBe('2023-02-29')
  await field.fill('2024-02-28')
  await field.press('Enter')
  // The first key leads into the calendar without changing the day. Two steps to the right then go
  // from 28 to 29 February 2024 and on to 1 March.
  for (const key of ['ArrowDown', 'ArrowRight', 'ArrowRight', 'Enter']) await page.keyboard.press(key)
  expect(await field.inputValue()).toBe('2024-03-01')
  await page.keyboard.press('Escape')
})

test('an open list keeps its keys, and Tab selects the highlighted option and moves on', async () => {
  await page.goto(`${origin}/gallery?section=fields`)
  const [type, branch] = [page.getByLabel('급여 구분'), page.getByLabel('공단 지사')]
  await type.selectOption('일반')
  await type.focus()
  for (const key of ['ArrowDown', 'ArrowDown', 'Tab']) await page.keyboard.press(key)
  // Requires one element to be both the focused list and the next field, so Tab must have moved
  // exactly one field on.
  await page.locator('select:focus').and(branch).waitFor()
  const chosen = () => type.locator('option:checked').innerText()
  expect(await chosen()).toBe('산소')

  // The page cancels Enter on the body from here on. The open list must still take its own Enter
  // and select the option.
  await page.evaluate(() => {
    document.body.addEventListener('keydown', (event) => event.key === 'Enter' && event.preventDefault())
  })
  await type.focus()
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect(await chosen()).toBe('차상위')

  // Enter in a date field presses the button beside the range.
  const range = page.locator('.DateRange')
  // The button removes itself when it is pressed, so a count of zero proves the press.
  await range.locator('> button').evaluate((button) => (button.onclick = () => button.remove()))
  await range.getByLabel('종료일').press('Enter')
  expect(await range.locator('> button').count()).toBe(0)

  // A preset replaces half a date, also if the range stays the same.
  const [preset, start] = [range.locator('.presets button').first(), range.getByLabel('시작일')]
  await preset.click()
  const day = await start.inputValue()
  await start.fill('2026')
  await preset.click()
  expect(await start.inputValue()).toBe(day)
})

test('a PDF is paged, zoomed around the pointer and rendered sharp', async () => {
  await page.goto(`${origin}/gallery?section=papers`)
  await page.click('text=크게 보기')
  const viewer = page.locator('.AttachmentViewer.whole')
  await viewer.getByTitle('다음 쪽').click()
  expect(await viewer.locator('.AttachmentHeader').innerText()).toContain('2 / 10쪽')
  const picture = viewer.locator('.AttachmentImage:not(.coming)')
  // The natural height is that of the rendered picture in pixels, whatever size it is shown at,
  // and so measures sharpness.
  const edge = () => picture.evaluate((image: HTMLImageElement) => image.naturalHeight)
  await expect.poll(edge, { timeout: 20_000 }).toBe(2400)
  const before = (await picture.boundingBox())!

  // A tenth from the left, a quarter from the top
  const [x, y] = [before.x + before.width / 10, before.y + before.height / 4]
  await page.mouse.move(x, y)
  for (let step = 0; step < 6; step++) await page.mouse.wheel(0, -100)
  await expect.poll(edge, { timeout: 20_000 }).toBeGreaterThan(3000)
  const after = (await picture.boundingBox())!
  expect(after.height / before.height).toBeGreaterThan(3)
  // The pointer was a quarter down the picture and must still be there after zooming, within 0.05
  // of the height.
  expect((y - after.y) / after.height).toBeCloseTo(1 / 4, 1)
  await page.keyboard.press('Escape')
})

test('a click on a calendar day opens its entries, a second click closes them', async () => {
  await page.goto(`${origin}/gallery?section=charts`)
  const day = page.locator('.CalendarDay.has-events').first()
  const dots = await day.locator('.dots i').count()
  const list = page.locator('.list .Badge')
  await day.click()
  // A day may have more entries than dots, so the dots are only a lower bound.
  await expect.poll(() => list.count()).toBeGreaterThanOrEqual(dots)
  await day.click()
  await expect.poll(() => list.count()).toBe(0)
})

test('a table of thousands draws only visible rows, and sorting scrolls to the top', async () => {
  await page.goto(`${origin}/gallery?section=tables`)
  await page.click('text="5,000건"')
  const area = page.locator('.TableArea .scroll')
  const lastShown = () => page.locator('.DataTable tbody tr[tabindex]').last().innerText()
  // 150,000 px for 5,000 rows are 30 px a row: the scroll height must count all rows, although
  // fewer than 100 are in the document.
  await expect.poll(() => area.evaluate((box) => box.scrollHeight)).toBeGreaterThan(150_000)
  await area.evaluate((box) => (box.scrollTop = box.scrollHeight))
  await expect.poll(lastShown).toContain('245001')
  expect(await page.locator('.DataTable tbody tr').count()).toBeLessThan(100)
  await page.getByRole('button', { name: '주문번호' }).click()
  await expect.poll(() => area.evaluate((box) => box.scrollTop)).toBe(0)
  // The record that ended the list leads it after sorting, which shows that the rows were
  // reordered and not merely scrolled.
  expect(await page.locator('.DataTable tbody tr[tabindex]').first().innerText()).toContain('245001')
})

test('a button in a row does not open the row, even if the click replaces its icon', async () => {
  await page.goto(`${origin}/gallery?section=tables`)
  await page.locator('[title=삭제] svg').first().click()
  // Waits until the click has taken effect and the button is busy or disabled; checked earlier,
  // the missing message would prove nothing.
  await page.locator('[title=삭제][aria-busy=true], [title=삭제]:disabled').first().waitFor()
  expect(await page.getByText('님의 주문 열기').count()).toBe(0)
})

test('a table of thousands scrolls to a new row and to a refused one with its reason', async () => {
  await page.goto(`${origin}/gallery?section=typed`)
  await page.click('text="3,000줄"')
  const name = page.locator('[data-typed=name] input')
  await name.first().fill('가나다')
  await page.click('text=줄 추가')
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('tr')?.className))
    .toContain('new')
  // Moves the refused new row out of view, so that saving has to scroll back to it to show the
  // reason.
  await page.locator('.scroll').evaluate((area) => (area.scrollTop = 0))
  await page.click('[data-test=save]')
  await page.locator('.reason', { hasText: '고객명을 입력해주세요.' }).waitFor()
  await name.last().fill('새 고객')
  await page.click('[data-test=save]')
  // Two records are saved: the renamed first row and the new one.
  await page.getByText('2건을 저장했습니다.').waitFor()
  expect(await page.locator('tr:is(.changed, .reason)').count()).toBe(0)
})

test('all texts of the shared components have enough contrast', async () => {
  const faint: string[] = []
  for (const section of ['controls', 'fields', 'tables', 'typed', 'cards', 'lists', 'charts', 'dialogs']) {
    await page.goto(`${origin}/gallery?section=${section}`)
    await page.waitForSelector('.Card')
    // Findings are gathered over all sections, so one failure lists every faint text and not just
    // those of the first section.
    faint.push(...(await faintTexts(page)))
  }
  expect(faint).toEqual([])
})

test('buttons and rows of a group are one tab stop, and arrow keys move between them', async () => {
  await page.goto(`${origin}/gallery?section=controls`)
  await page.evaluate(() => {
    const row = (name: string) =>
      `<tr tabindex="0"><td>${name}<td><button>${name}1</button><button>${name}2</button></tr>`
    // Replaces the whole page by bare markup, so the arrow keys must be handled by listeners that
    // outlast it. A test added after this one has to load a page first.
    document.body.innerHTML = `<input value="before">
      <div data-arrows><button>a</button><button aria-pressed="true">b</button><input value="field"><button>c</button></div>
      <table data-arrows><tbody>${row('x')}${row('y')}</tbody></table><input value="after">`
  })
  const focused = () =>
    page.evaluate(() => {
      // Names the focused element: an input by its value, a row by its first cell, a button by its
      // text.
      const at = document.activeElement as HTMLInputElement
      return at.value || at.querySelector('td')?.innerText || at.innerText
    })
  await page.focus('[value=before]')
  // Tab enters the first buttons at the pressed b, not at a. An input within a group is a stop of
  // its own. Up and Down keep the column between rows (y1 to x1) and cross over to the
  // neighbouring group (x1 to c and back). On the way back, Shift+Tab returns to x2, where the
  // table was left, but again to b.
  for (const [key, place] of [
    ['Tab', 'b'],
    ['ArrowLeft', 'a'],
    ['Tab', 'field'],
    ['Tab', 'c'],
    ['Tab', 'x'],
    ['ArrowDown', 'y'],
    ['ArrowRight', 'y1'],
    ['ArrowUp', 'x1'],
    ['ArrowUp', 'c'],
    ['ArrowDown', 'x1'],
    ['ArrowRight', 'x2'],
    ['Tab', 'after'],
    ['Shift+Tab', 'x2'],
    ['Shift+Tab', 'c'],
    ['Shift+Tab', 'field'],
    ['Shift+Tab', 'b'],
  ]) {
    await page.keyboard.press(key)
    expect(await focused(), key).toBe(place)
  }
})
