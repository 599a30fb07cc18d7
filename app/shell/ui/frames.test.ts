// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, KeepAlive, nextTick, ref } from 'vue'
import { $dialog, dialogRequests, formError, settleDialog } from '@/core/dialogs/dialog'
import { $globalState } from '@/core/session/global-state'
import { dismissAllLayers, isCovered } from '@/core/dialogs/layers'
import DialogHost from './dialogs/DialogHost.vue'
import IconButton from './IconButton.vue'
import ModalPage from './ModalPage.vue'
import UiButton from './UiButton.vue'

/**
 * Finds elements that are not hidden by an inline style, on themselves or on an ancestor. A frame
 * of a page in the background stays in the document, so a plain query would still find it.
 */
const shown = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(selector)].filter(
    (element) => !element.closest<HTMLElement>('[style*="display: none"]'),
  )
/**
 * Finds the first button in the document with exactly this text. The result is undefined if there
 * is none, in spite of the type.
 */
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent?.trim() === text)!

let mounted: ReturnType<typeof mount>[] = []
/**
 * Attaches to the body, because the tests read `document.activeElement` and query the whole
 * document. The wrapper is kept for the cleanup.
 */
const show = (component: any) => mounted.push(mount(component, { attachTo: document.body }))
beforeEach(() => {
  // Fills the gap only if the environment has no `matchMedia`, and reports that no query matches.
  globalThis.matchMedia ??= (() => ({
    matches: false,
    addEventListener() {},
    removeEventListener() {},
  })) as any
})
afterEach(() => {
  vi.useRealTimers()
  // Requests are shared by all tests, so one left open would appear in the next test's host. The
  // loop runs over a copy, because settling a request takes it off the list.
  for (const { id } of [...dialogRequests]) settleDialog(id, null)
  mounted.forEach((wrapper) => wrapper.unmount())
  mounted = []
  // Ends the pause after typed keys, which delays the focus of the next test's messages.
  dispatchEvent(new Event('pointerdown'))
})

test('a frame hides with its kept-alive page, returns unchanged, and closes with the session', async () => {
  // `page` chooses the kept-alive page and `open` belongs to the frame, so that leaving the page
  // and closing the frame can be told apart.
  const page = ref('order')
  const open = ref(true)
  const Order = defineComponent(() => () => [
    h('p', '주문'),
    h(
      ModalPage,
      { title: '주문서 수정', show: open.value, 'onUpdate:show': (value: boolean) => (open.value = value) },
      () => h('input', { class: 'patient' }),
    ),
  ])
  const Claim = defineComponent(() => () => h('p', '청구'))
  show(defineComponent(() => () => h(KeepAlive, () => h(page.value === 'order' ? Order : Claim))))
  await flushPromises()
  const field = shown('.patient')[0] as HTMLInputElement
  // The text exists only in the element and in no state. It can return only if the same element is
  // kept.
  field.value = '김영자'

  page.value = 'claim'
  await flushPromises()
  // The hidden frame must not count as covering the other page, either.
  expect([shown('.patient').length, isCovered()]).toEqual([0, false])
  page.value = 'order'
  await flushPromises()
  expect([(shown('.patient')[0] as HTMLInputElement).value, isCovered()]).toEqual(['김영자', true])

  // Unlike the change of page, this really closes the frame: its parent is told through
  // `update:show`, and `open` becomes false.
  dismissAllLayers()
  await flushPromises()
  expect([shown('.patient').length, open.value, isCovered()]).toEqual([0, false, false])
})

test('a frame takes the focus itself if its first field is disabled', async () => {
  // The one field marked for the initial focus cannot take it, so the focus has to land on the
  // frame and must not stay on the page behind it.
  const fields = () => h('input', { 'data-autofocus': '', disabled: true })
  show(() => h(ModalPage, { title: '공지사항 수정', show: true }, fields))
  await flushPromises()
  expect(document.activeElement).toBe(shown('[role=dialog]')[0])
})

test('a message that opens while the user types focuses its button after a pause', async () => {
  vi.useFakeTimers()
  show(() => [h('input'), h(DialogHost)])
  const field = shown('input')[0]
  const type = (target: Element) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: '3', bubbles: true }))
  field.focus()
  // This key press starts the pause. The message opens right after it, so its frame takes the
  // focus first and the button has to wait.
  type(field)
  void $dialog.alert('error', '수정 실패')
  await flushPromises()
  const frame = shown('[role=dialog]')[0]
  expect(document.activeElement).toBe(frame)
  await vi.advanceTimersByTimeAsync(300)
  // A key pressed on the frame starts the pause anew. 300 ms later, 600 ms after the first key,
  // the frame still has the focus. 500 ms after the last key the button gets it.
  type(frame)
  await vi.advanceTimersByTimeAsync(300)
  expect(document.activeElement).toBe(frame)
  await vi.advanceTimersByTimeAsync(200)
  expect(document.activeElement).toBe(button('확인'))
})

test('a frame asks before it closes, but not when the session has ended', async () => {
  const open = ref(true)
  // Each question takes one answer from the list: the first Escape is refused, the second closes
  // the frame.
  const answers = [false, true]
  const Form = defineComponent(
    () => () =>
      h(ModalPage, {
        title: '주문서 수정',
        show: open.value,
        'onUpdate:show': (value: boolean) => (open.value = value),
        beforeClose: () => Promise.resolve(answers.shift()!),
      }),
  )
  show(Form)
  await flushPromises()
  const escape = async () => {
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    await flushPromises()
    return open.value
  }
  // The empty list proves that each Escape asked exactly once.
  expect([await escape(), await escape(), answers]).toEqual([true, false, []])
  open.value = true
  await flushPromises()
  // No answer is left. If the frame asked now, it would receive undefined instead of true and stay
  // open.
  dismissAllLayers()
  await flushPromises()
  expect(open.value).toBe(false)
})

test('a form stays open with its input until it is accepted', async () => {
  // One outcome for each press of the button: an error text for the form, a rejection marked as
  // already handled elsewhere, and the accepted result.
  const answers: (() => unknown)[] = [
    () => formError('사유를 선택해주세요.'),
    () => Promise.reject(Object.assign(new Error('500'), { _globallyHandled: true })),
    () => ({ reason: '입원' }),
  ]
  const Form = defineComponent((_, { expose }) => {
    // The dialog calls the exposed `submit` of the form and closes only when it delivers a result.
    expose({ submit: () => answers.shift()!() })
    return () => h('input', { class: 'reason' })
  })
  show(DialogHost)
  const result = $dialog.form(Form, {}, { title: '기기 회수', ok: '등록' })
  await flushPromises()
  const field = document.querySelector<HTMLInputElement>('.reason')!
  field.value = '입원'

  button('등록').click()
  await flushPromises()
  expect(document.querySelector('[role=alert]')?.textContent).toBe('사유를 선택해주세요.')
  // An edit clears the error.
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await nextTick()
  expect(document.querySelector('[role=alert]')).toBeNull()
  button('등록').click()
  await flushPromises()
  // The handled rejection shows no second error in the form. The comparison with `field` is by
  // identity, so a newly drawn form with the same look would fail.
  expect([document.querySelector('[role=alert]'), document.querySelector('.reason')]).toEqual([null, field])
  button('등록').click()
  expect(await result).toEqual({ reason: '입원' })
  // The answer arrives before the dialog has left the document, so the check waits for the next
  // rendering.
  await nextTick()
  expect(document.querySelector('.reason')).toBeNull()
})

test.each([
  ['in a prompt', () => $dialog.prompt({ title: '메모', type: 'textarea' })],
  [
    'in a form',
    () =>
      $dialog.form(
        defineComponent(() => () => h('textarea')),
        {},
        { title: '메모', ok: '저장' },
      ),
  ],
])('a text written %s is discarded only after confirmation', async (_, ask) => {
  show(DialogHost)
  const answer = ask()
  await flushPromises()
  const text = document.querySelector('textarea')!
  text.value = '병원에서 다시 연락'
  // Setting `value` from a script fires no event. The dialog learns of the written text only from
  // this bubbling one.
  text.dispatchEvent(new Event('input', { bubbles: true }))
  button('취소').click()
  await flushPromises()
  button('계속 작성').click()
  await flushPromises()
  // The second dialog asked about the text and went away, while the first one kept it.
  expect(document.querySelector('textarea')?.value).toBe('병원에서 다시 연락')
  button('취소').click()
  await flushPromises()
  button('닫기').click()
  // Discarding the text gives the same answer as a plain cancel: null.
  expect(await answer).toBeNull()
})

test('a form that could not be saved stays unchanged, and its submit button gets the focus back', async () => {
  const Form = defineComponent((_, { expose }) => {
    expose({ submit: () => '고장' })
    return () => h('input', { class: 'reason' })
  })
  show(DialogHost)
  const stored: (boolean | string)[] = []
  // The first call reports a failure and returns false, which keeps the form open. The second
  // finds two entries in `stored` and returns true.
  const store = async (reason: string) => {
    stored.push(reason)
    // Browsers take the focus from a button that is disabled.
    ;(document.activeElement as HTMLElement).blur()
    // The message opens while the form is still waiting for `store`, and at a moment when no
    // element has the focus.
    if (stored.length === 1) await $dialog.alert('error', '처리 실패')
    return stored.length > 1
  }
  const result = $dialog.form(Form, {}, { title: '회수등록', ok: '등록', store })
  await flushPromises()
  const field = document.querySelector('.reason')
  const submit = button('등록')
  // `click()` from a script does not move the focus, so the button is focused first, as a real
  // click would do in most browsers.
  submit.focus()
  submit.click()
  await flushPromises()
  button('확인').click()
  await flushPromises()
  // The same field is still there, and the focus is on the submit button although it was lost
  // before the message opened.
  expect([document.querySelector('.reason'), document.activeElement]).toEqual([field, submit])
  submit.click()
  // The form delivers what `submit` returned, not the true of `store`.
  expect([await result, stored]).toEqual(['고장', ['고장', '고장']])
})

test('a result message returns the focus to the button that started the action', async () => {
  show(DialogHost)
  const busy = ref(false)
  show(defineComponent(() => () => h(UiButton, { busy: busy.value }, () => '저장')))
  const save = button('저장')
  save.focus()
  busy.value = true
  await flushPromises()
  // Browsers take the focus from a disabled button. The test does it by hand, so that the focus is
  // on the body when the message opens.
  save.blur()
  busy.value = false
  // The button is enabled and the message requested in the same step. The message can only
  // remember the body, so the button has to be put in its place, the case that `rememberPlace`
  // handles.
  void $dialog.alert('error', '저장 실패')
  await flushPromises()
  expect(document.activeElement).toBe(button('확인'))
  button('확인').click()
  await flushPromises()
  expect(document.activeElement).toBe(save)
})

test('a prompt for a number accepts whole numbers only', async () => {
  show(DialogHost)
  const answer = $dialog.prompt({ title: '수량', type: 'number', min: 0, ok: '확인' })
  await flushPromises()
  const field = document.querySelector<HTMLInputElement>('.PromptBody')!
  // Types a text, confirms it and tells whether the prompt was accepted, which is the case when no
  // request is left.
  const enter = async (text: string) => {
    field.value = text
    field.dispatchEvent(new Event('input', { bubbles: true }))
    button('확인').click()
    await flushPromises()
    return dialogRequests.length === 0
  }
  // A fraction, an exponent, a unit and a number below `min` are all refused, and the prompt stays
  // open for the next text. The second argument names the failing text in the report.
  for (const text of ['12.5', '1e3', '2박스', '-5']) expect(await enter(text), text).toBe(false)
  expect(await enter(' 1,200')).toBe(true)
  // Spaces and separators are removed, but the answer remains a string.
  expect(await answer).toBe('1200')
})

test('a memo that the demo account edits is blurred', async () => {
  show(DialogHost)
  const isBlurred = async (id: string) => {
    // The account is global state. It is cleared at the end, so that later tests do not run as
    // this user.
    $globalState.id = id
    void $dialog.prompt({ title: '메모', type: 'textarea', value: '김하늘 3월분' })
    await flushPromises()
    return document.querySelector('textarea')!.classList.contains('blurred')
  }
  expect([await isBlurred('admin'), await isBlurred('test')]).toEqual([false, true])
  $globalState.id = ''
})

test('a click beside a message closes it, unless it must be read or a double click opened it', async () => {
  show(DialogHost)
  // Opens a message, presses beside it and returns how many requests are left. `detail` is the
  // click count of the browser.
  const left = async (closeOnBackdrop?: boolean, detail = 1) => {
    void $dialog.alert('info', '공지사항', '내용', { closeOnBackdrop })
    await flushPromises()
    const beside = document.querySelector('.modal-overlay')!
    // Without `preventDefault` the dialog would lose the focus.
    const isTaken = (event: string) =>
      !beside.dispatchEvent(new MouseEvent(event, { bubbles: true, cancelable: true, detail }))
    expect(['mousedown', 'mouseup'].map(isTaken)).toEqual([true, false])
    await flushPromises()
    return dialogRequests.length
  }
  // The second press of a double click leaves the message open. After the following single click
  // none is left, and with `closeOnBackdrop` false the message stays.
  expect([await left(true, 2), await left(), await left(false)]).toEqual([1, 0, 1])
})

test('a message renders only text elements of its markup', async () => {
  show(DialogHost)
  // The same text goes into the title, the plain text and the markup. The first two have to show
  // it literally, while in the markup the image has to disappear.
  const text = '<img src=x onerror=alert(1)>'
  void $dialog.confirm({
    title: text,
    text,
    html: `<p onclick="x()"><b>굵게</b>${text}<script>x()</script></p>`,
  })
  await flushPromises()
  const dialog = document.querySelector('.MessageDialog')!
  // The `p` and `b` elements are kept, but only their style and class are copied, so the click
  // handler is lost. The script is dropped together with its content.
  expect(dialog.querySelectorAll('img, script, [onclick]')).toHaveLength(0)
  expect(dialog.querySelector('h2')?.textContent).toBe(text)
  expect(dialog.querySelector('b')?.textContent).toBe('굵게')
})

test('a double click counts once on a danger button, twice on others', () => {
  const clicks = (kind: 'danger' | 'plain') => {
    const one = mount(IconButton, { props: { icon: 'close', title: '', kind } })
    // These are the two click events of one double click. A danger button ignores the second, so
    // that an action that is hard to undo does not run twice.
    for (const detail of [1, 2]) one.element.dispatchEvent(new MouseEvent('click', { detail }))
    return one.emitted('click')?.length
  }
  expect([clicks('danger'), clicks('plain')]).toEqual([1, 2])
})
